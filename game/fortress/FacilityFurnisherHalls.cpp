#include "game/enemies/UlmecEnemyFactory.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/SpaceShape.h"
#include "game/fortress/FacilityFurnisher.h"
#include "game/halls/GiantHallBuilder.h"
#include "game/halls/MachineHallBuilder.h"
#include "game/pilot/ScanTarget.h"
#include "game/voxels/VoxelWorld.h"

// The halls, which have garrisons of their own.
namespace Korvane::Facility {

using namespace Gameplay;
using enum UlmecTier;
using Voxels::VoxelType, Voxels::VoxelWorld;

namespace {

/// Lets the middle half of a pillar glow.
void FillWithData(VoxelWorld& pillar)
{
    const Int3 size = pillar.Dims;
    for (int z = 0; z < size.z; ++z)
        for (int y = size.y / 4; y < 3 * size.y / 4; ++y)
            for (int x = 0; x < size.x; ++x)
                if (pillar.Get(x, y, z) != VoxelType::Air)
                    pillar.Repaint({x, y, z}, VoxelType::DataCore);
    pillar.RebuildDirtyNow();
}

} // namespace

void FacilityFurnisher::FurnishGiantHall(const RoomSite& site)
{
    constexpr float FromWall = 2.5f, FromLanding = 1.25f, AboveDeck = 2.5f;
    const FacilityBox& hall = site.Box();
    const HallMeasures measures(hall);
    const Quat turn = AngleAxis(180, Up);
    level.layout.catwalks += static_cast<int>(GiantHallBuilder::Dress(site.root, hall, level.lamps, dice).size());

    std::vector<Vec3> hunters, ambush;
    GiantHallBuilder::Posts(level.shell, hall, hunters, ambush);
    for (const Vec3 post : hunters)
        UlmecEnemyFactory::BuildHunter(site.root, Stalker, post, turn);
    for (size_t i = 0; i < ambush.size(); ++i)
        UlmecEnemyFactory::BuildAmbusher(site.root,
                                         i == 0 && plan.sector >= 3 ? Archon
                                         : i % 3 == 2               ? Sentinel
                                                                    : Pick(),
                                         ambush[i], turn);
    for (const auto& posts : {hunters, ambush})
        level.layout.drones.insert(level.layout.drones.end(), posts.begin(), posts.end());

    const float height = measures.deck + AboveDeck;
    site.AddCache(GiantHallBuilder::Point(hall, 170, measures.radius - FromWall, height));
    site.AddCache(GiantHallBuilder::Point(hall, 350, measures.landing - FromLanding, height));
    if (StageOf(plan.giant).IsMiddle())
        AddArmory(site, GiantHallBuilder::Point(hall, 5, measures.radius - 9, 3), 1);
}

void FacilityFurnisher::FurnishMachineHall(const RoomSite& site)
{
    constexpr float Guarded = 8, FromWall = 5.5f, AboveGallery = 16.5f, WideHall = 32;
    const FacilityBox& hall = site.Box();
    FillWithData(FacilityStructures::Pillar(site.root, site.Floor(), hall.Size().y));
    ScanTarget::Create(site.root, hall.Center(), ScanKind::Vault, "RELAY CORE");
    site.AddSpawner({Stalker, Sentinel});
    for (int i = 0; i < 4; ++i)
        site.AddEnemy(Pick(), site.OpenPoint(2 * i + 1, 3.0f * static_cast<float>(i) + 6));
    site.AddProtector(plan.sector > 2 ? Archon : Sentinel, site.Floor(Guarded), site.OpenPoint(2, 8));
    site.AddCache(site.OpenPoint(6, 3));
    level.layout.catwalks += static_cast<int>(MachineHallBuilder::Dress(site.root, hall).size());

    const HallAxes axes(hall);
    if (2 * axes.lat >= WideHall)
        for (const float side : {-1.0f, 1.0f})
            site.AddEnemy(side < 0 ? Stalker : Pick(), site.Floor(AboveGallery) + axes.across * (side * (axes.lat - FromWall)) +
                                                           axes.along * (side * axes.half / 4));
}

void FacilityFurnisher::GuardCpu()
{
    const RoomSite site(level, plan.cpu);
    const FacilityBox& chamber = site.Box();
    const Vec3 corner{chamber.Center().x, chamber.min.y, chamber.min.z}; // the middle of its near edge
    level.AddCpuSpawners();
    struct Guard {
        Tier tier;
        Vec3 post;
    };
    constexpr Guard Guards[] = {{Stalker, {-14, 14, 12}},
                                {Stalker, {14, 14, 30}},
                                {Sentinel, {-14, 6, 32}},
                                {Sentinel, {14, 6, 12}},
                                {Archon, {0, 20, 22}}};
    for (const Guard& guard : Guards)
        site.AddEnemy(guard.tier, corner + guard.post);
}

} // namespace Korvane::Facility
