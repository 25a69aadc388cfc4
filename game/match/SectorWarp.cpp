#include "game/match/SectorWarp.h"

#include "game/levels/LevelTable.h"

#include <bit>

namespace Korvane::Net {

using Gameplay::CampaignRunState;

SectorWarp SectorWarp::Of(const CampaignRunState& run, uint16_t level, const std::string& scene)
{
    SectorWarp warp{.level = level,
                    .scene = scene,
                    .spawnId = run.pendingSpawnId,
                    .planet = run.generatedPlanet,
                    .sector = static_cast<uint8_t>(run.activeSector),
                    .facts = SharedFacts::Of(run)};
    for (const int sector : run.completedSectors)
        warp.cleared |= static_cast<uint8_t>(1 << sector);
    return warp;
}

void SectorWarp::Prepare(CampaignRunState& run, const SectorWarp& last) const
{
    run.activeSector = last.sector; // the host's own run has already gone ahead
    if (planet != last.planet)
        run.ChartNextPlanet();
    else if (cleared != last.cleared)
        run.FinishSector();
    else
        run.PrepareSector(sector);

    run.generatedPlanet = planet;
    run.activeSector = sector;
    run.completedSectors.clear();
    for (int one = 1; one <= CampaignRunState::SectorsPerPlanet; ++one)
        if (cleared >> one & 1)
            run.completedSectors.insert(one);
    run.highestUnlockedSector = std::clamp<int>(std::bit_width(cleared), 1, CampaignRunState::SectorsPerPlanet);
    run.pendingSpawnId = spawnId;
    SharedFacts::Replace(run, facts);
}

bool SectorWarp::IsSane() const
{
    return std::ranges::any_of(Levels::AllLevels(),
                               [&](const Levels::Level& one) { return one.isCampaign && one.scene == scene; });
}

} // namespace Korvane::Net
