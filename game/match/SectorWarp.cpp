#include "game/match/SectorWarp.h"

#include "game/levels/LevelTable.h"
#include "game/run/CampaignRunState.h"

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
    run.activeSector = last.sector; // whoever has asked for this has gone ahead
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

void SectorWarp::Write(ByteWriter& to) const
{
    to.Put(level).Put(std::string_view(scene)).Put(std::string_view(spawnId));
    to.Put<int32_t>(planet).Put(sector).Put(cleared).Put(static_cast<uint16_t>(facts.size()));
    for (const SharedFacts::Fact& fact : facts)
        fact.Write(to);
}

SectorWarp SectorWarp::Read(NetReader& from)
{
    SectorWarp warp;
    warp.level = from.Read<uint16_t>();
    warp.scene = from.Word();
    warp.spawnId = from.Word();
    warp.planet = std::max(from.Read<int32_t>(), 1);
    warp.sector = std::clamp<uint8_t>(from.Read<uint8_t>(), 1, CampaignRunState::SectorsPerPlanet);
    warp.cleared = from.Read<uint8_t>();
    for (int left = from.Read<uint16_t>(); left > 0; --left)
        warp.facts.insert(SharedFacts::Fact::Read(from));
    const auto isHere = [&](const Levels::Level& one) { return one.isCampaign && one.scene == warp.scene; };
    if (std::ranges::none_of(Levels::AllLevels(), isHere))
        throw std::runtime_error("no such level");
    return warp;
}

} // namespace Korvane::Net
