#pragma once
#include "game/match/SharedFacts.h"
#include "game/run/CampaignRunState.h"

namespace Korvane::Net {

/// The host's order for all pilots of a campaign: which level is next, and all that a machine must know to build the same one.
struct SectorWarp {
    static constexpr auto Kind = Msg::SectorWarp;
    uint16_t level = 0; ///< counts those that the pilots have entered
    std::string scene, spawnId;
    int32_t planet = 0;              ///< its seed
    uint8_t sector = 1, cleared = 0; ///< `cleared` has a bit for each sector
    SharedFacts::Facts facts;

    /// Made from a run that is ready to go there.
    static SectorWarp Of(const Gameplay::CampaignRunState& run, uint16_t level, const std::string& scene);
    /// Prepares another machine's run, which is where the `last` order has brought it.
    void Prepare(Gameplay::CampaignRunState& run, const SectorWarp& last) const;

    void Fields(auto& wire)
    {
        wire(level, scene, spawnId, Within{planet, 1, INT32_MAX}, Byte{sector, Gameplay::CampaignRunState::SectorsPerPlanet, 1},
             cleared, Many(facts));
    }
    bool IsSane() const; ///< there is such a level
};

} // namespace Korvane::Net
