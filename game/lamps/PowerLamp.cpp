/*
 * Finds the small glowing fixtures of a voxel world and can put them out. FindIn gathers the cells
 * of all lamp materials, splits them into connected groups of one material and records the box,
 * central cell and cell list of each group that is small enough. That central cell later stands
 * for the whole lamp: Standing checks it alone, and PutOut does nothing once it has changed.
 */
#include "game/lamps/PowerLamp.h"

#include "engine/core/SceneObject.h"
#include "game/audio/KorvaneAudio.h"
#include "game/fx/FxSystem.h"
#include "game/lamps/DeadLampSparks.h"
#include "game/voxels/FindCells.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"

#include <unordered_set>

namespace Korvane::Facility {

using enum Voxels::VoxelType;
using Voxels::VoxelWorld;

namespace {

bool IsRedLamp(Voxels::VoxelType type) { return type == EmergencyLamp || type == FaultyLamp; }

bool IsLamp(Voxels::VoxelType type)
{
    constexpr Voxels::VoxelType Small[] = {GlowingOre, Conduit,  AccentStrip, LatticeAmber,  CoreGlow,
                                           MistTeal,   TrimGold, TrimCyan,    FuelMistGreen, FuelMistCyan};
    return IsRedLamp(type) || std::ranges::find(Small, type) != std::end(Small);
}

/// Takes the cells that hang together with one out of those that are left.
std::vector<Int3> TakeGroup(const VoxelWorld& world, std::unordered_set<int64_t>& left, Int3 first)
{
    // The group is its own queue: cells added at the end are visited by the same loop, which goes
    // by index because growth may move the storage. Erasing from left succeeds once per cell, so
    // no cell is taken twice and the loop ends. The caller has already erased the first one.
    std::vector<Int3> group{first};
    for (size_t i = 0; i < group.size(); ++i)
        for (const Int3 step : VoxelWorld::SixNeighborSteps)
            if (const Int3 next = group[i] + step;
                world.InBounds(next) && world.Get(next) == world.Get(first) && left.erase(world.Index(next)))
                group.push_back(next);
    return group;
}

} // namespace

std::vector<PowerLamp> PowerLamp::FindIn(VoxelWorld& world)
{
    std::vector<PowerLamp> lamps;
    if (!world.IsInitialized() || !world.BackupPower || world.IsDynamicBody() || world.IsVolatileProp)
        return lamps;
    static const auto Wanted = Voxels::MaterialSet::Where(IsLamp);
    const std::vector<Int3> cells = Voxels::FindCells(world.VoxelReader(), {Int3{0}, world.Dims - 1}, Wanted);
    std::unordered_set<int64_t> left;
    left.reserve(cells.size());
    for (const Int3 cell : cells)
        left.insert(world.Index(cell));

    for (const Int3 cell : cells) {
        if (!left.erase(world.Index(cell)))
            continue;
        // The group is taken whole before its size is tested; otherwise the remaining cells of a
        // large panel would come up again as lamps.
        std::vector<Int3> group = TakeGroup(world, left, cell);
        if (group.size() > MostCells)
            continue;
        Int3 from = cell, to = cell;
        for (const Int3 c : group) {
            from = glm::min(from, c);
            to = glm::max(to, c);
        }
        const Vec3 middle = Vec3(from + to) * 0.5f;
        // The middle of a bent or ring-shaped group may hold no cell of it, so the nearest real
        // cell is taken. A row from x = 0 to 3 has its middle at 1.5, and whichever of cells 1 and
        // 2 comes first in the group wins.
        const Int3 central = *std::ranges::min_element(group, {}, [&](Int3 c) { return glm::distance(Vec3(c), middle); });
        // A cell reaches from its own index to the next, hence the 1: cells 2 to 4 span 2 to 5,
        // three cells wide.
        const Bounds local{Vec3(from) * world.VoxelSize(), Vec3(to + 1) * world.VoxelSize()};
        lamps.push_back({.bounds = local.Transformed(world.Pose().ToWorld()),
                         .point = world.VoxelCenterWorld(central),
                         .world = world,
                         .cell = central,
                         .cells = std::move(group),
                         .type = world.Get(cell)});
    }
    return lamps;
}

bool PowerLamp::IsRed() const { return IsRedLamp(type); }
bool PowerLamp::Standing() const { return world && world->IsInitialized() && world->Get(cell) == type; }

void PowerLamp::PutOut() const
{
    if (!Standing())
        return;
    // Cells that were shot away or changed since the scan are left as they are, so no hole is
    // filled again.
    for (const Int3 c : cells)
        if (world->Get(c) == type)
            world->Repaint(c, PanelDark);
    Voxels::VoxelLightVolume::InvalidateWorldBounds(bounds.Grown(1));
    FX::FxSystem::Sparks(point, Down, {.count = 14, .color = {0.8f, 0.9f, 1, 1}, .speed = {1.5f, 5}, .spread = 0.8f});
    // Lamps of one or two cells leave no stub behind.
    if (cells.size() > 2)
        DeadLampSparks::Spawn(world->Object().Parent(), point, Zero);
    KorvaneAudio::PlayAt(SoundId::FixtureOut, point);
}

} // namespace Korvane::Facility
