#pragma once
#include "game/match/SharedFacts.h"

namespace Korvane::Gameplay {
class CampaignRunState;
}

namespace Korvane::Net {

/// The host's order for all pilots of a campaign: where they go next, and all that a machine must know to build the same level as
/// the others.
struct SectorWarp {
    uint16_t level = 0; ///< counts those that the pilots have entered
    std::string scene, spawnId;
    int planet = 0;                  ///< its seed
    uint8_t sector = 1, cleared = 0; ///< `cleared` has a bit for each sector
    SharedFacts::Facts facts;

    /// For who has made this run ready to go there.
    static SectorWarp Of(const Gameplay::CampaignRunState& run, uint16_t level, const std::string& scene);
    /// Makes another machine's run ready, which stands where the `last` order has brought it.
    void Prepare(Gameplay::CampaignRunState& run, const SectorWarp& last) const;

    void Write(ByteWriter& to) const;
    static SectorWarp Read(NetReader& from);
};

} // namespace Korvane::Net
