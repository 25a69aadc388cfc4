/*
 * Turns glowing cells dark within an upright cylinder. One switch decides which materials count,
 * and the sweep builds its search set from it. For each standing world that qualifies, the sweep
 * goes from a coarse bounds test to a box of cells, then to an exact test of each cell's centre,
 * and repaints what is left.
 */
#include "engine/core/SceneObject.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Sane.h"
#include "game/voxels/FindCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

bool VoxelScene::IsExtinguishableFixture(VoxelType type)
{
    using enum VoxelType;
    // Lamps such as `EmergencyLamp` and `FaultyLamp` are not listed, so a sweep leaves them as
    // they are.
    switch (type) {
    case GlowingOre:
    case LightPanel:
    case Conduit:
    case AccentStrip:
    case CoreGlow:
    case TrimCyan:
    case FuelMistGreen:
    case FuelMistCyan: return true;
    default: return false;
    }
}

int VoxelScene::ExtinguishAllFixturesNear(Vec3 centre, float horizRadius, float vertRadius,
                                          const std::function<bool(Vec3, Vec3)>& isReachable)
{
    // Built once, on the first call, so the switch above must depend on nothing but the type.
    static const MaterialSet Fixtures = MaterialSet::Where(IsExtinguishableFixture);
    if (!IsSane(centre) || !IsSane(horizRadius) || !IsSane(vertRadius))
        return 0;
    const Vec3 half{horizRadius, vertRadius, horizRadius};
    int count = 0;
    // A copy, so that the loop stays valid should `isReachable` or a repaint change `All`.
    const std::vector<Ref<VoxelWorld>> worlds = All;
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!world || !world->IsInitialized() || world->dynamicBody || world->passable || world->IsVolatileProp ||
            world->retired || world->connectivity == Voxels::Connectivity::Core)
            continue;
        const int layer = world->Object().Layer();
        if (layer == KorvaneLayers::Enemy || layer == KorvaneLayers::Fragment ||
            !world->WorldBounds().Touches(Bounds::Around(centre, half + 0.5f)))
            continue;

        const Bounds local = world->InCells(Bounds::Around(centre, half));
        // One cell wider on each side, so that rounding loses no cell at the rim; the test of the
        // centre below removes the surplus.
        const CellBox box = CellBox::Around(local.min - 1.0f, local.max + 1.0f, world->Dims);
        for (const Int3 cell : FindCells(world->VoxelReader(), box, Fixtures)) {
            const Vec3 at = world->VoxelCenterWorld(cell), off = at - centre;
            // The box has corners that the cylinder lacks: with a radius of 3, a cell 2.5 off in
            // both x and z is 3.54 away and stays lit. `isReachable` comes last, so it is asked
            // only about cells inside the cylinder.
            if (std::hypot(off.x, off.z) > horizRadius || std::abs(off.y) > vertRadius ||
                (isReachable && !isReachable(at, world->OpenSide(cell))))
                continue;
            // `PanelDark` is no fixture, so a second sweep doesn't count the cell again.
            world->Repaint(cell, VoxelType::PanelDark);
            ++count;
        }
    }
    return count;
}

} // namespace Korvane::Voxels
