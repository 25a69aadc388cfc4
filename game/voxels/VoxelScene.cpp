/*
 * Spreads one hole or one patch of heat over the worlds in `All`, and keeps the shared list of
 * protected spheres. A round carve runs as a capsule without length. Carving and melting both walk
 * a copy of `All`, pass over worlds that the rules or a bounds test exclude, and leave the change
 * of cells to `VoxelWorld`.
 */
#include "game/voxels/VoxelScene.h"

#include "engine/core/SceneObject.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Sane.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

// ---- Carving and melting --------------------------------------------------------------------------------------------

int VoxelScene::CarveAll(Vec3 centre, float radius, const CarveRules& rules, Carved* carved)
{
    return CarveCapsuleAll(centre, centre, radius, rules, carved);
}

int VoxelScene::CarveCapsuleAll(Vec3 a, Vec3 b, float radius, const CarveRules& rules, Carved* carved)
{
    // `!(radius > 0)` is also true for NaN, unlike `radius <= 0`. Bad input returns here, before
    // `OnBlastAt`, so listeners hear nothing of it.
    if (!(radius > 0) || !IsSane(radius) || !IsSane(a) || !IsSane(b))
        return 0;
    const Vec3 middle = (a + b) * 0.5f;
    const float halfLength = glm::distance(a, b) * 0.5f;
    int removed = 0;
    const std::vector<Ref<VoxelWorld>> worlds = All; // a carve may free worlds, make new ones, and carve again
    for (const Ref<VoxelWorld>& world : worlds) {
        // Asked for each world in turn, as a carve earlier in this loop may have condemned it.
        if (!world || world->IsCondemned() || !world->IsInitialized())
            continue;
        if ((rules.skipVolatileProps && world->IsVolatileProp) || (rules.structureOnly && world->IsCombatTarget()) ||
            (rules.skipFragments && world->Object().Layer() == KorvaneLayers::Fragment) ||
            (!rules.coarseFloor && world->voxelSize >= CoarseVoxelSize))
            continue;
        // A sphere around the whole capsule: ends 4 m apart give 2 m, then comes the reach into
        // the softest material, then the glowing band, 0.625 m for cells of 0.5 m. Without the
        // band, a world that is only heated would be left out.
        if (world->SphereTouchesBounds(middle, halfLength + radius / VoxelPalette::MinHardness + world->voxelSize * HeatBand))
            removed += world->CarveCapsule(a, b, radius, rules, carved);
    }
    // Raised once per call, after the worlds have changed, and also when no cell was removed.
    OnBlastAt(a, b, radius);
    return removed;
}

void VoxelScene::NotifyBlastAt(Vec3 a, Vec3 b, float radius) { OnBlastAt(a, b, radius); }

int VoxelScene::MeltAll(Vec3 centre, float radius, float tickSeconds, const CarveRules& rules, Carved* carved)
{
    int melted = 0;
    const std::vector<Ref<VoxelWorld>> worlds = All; // melting may free worlds and make new ones
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!world || world->IsCondemned() || !world->IsInitialized() || world->voxelSize < CoarseVoxelSize)
            continue;
        // Small sources are widened to three quarters of a cell: a radius of 0.2 m becomes 0.375 m
        // in a world with cells of 0.5 m.
        const float reach = std::max(radius, 0.75f * world->voxelSize);
        if (world->SphereTouchesBounds(centre, world->voxelSize + reach))
            melted += world->MeltSphere(centre, reach, tickSeconds, rules, carved);
    }
    return melted;
}

// ---- Protected spheres ----------------------------------------------------------------------------------------------

void VoxelScene::SetProtectedZone(int id, Vec3 center, float radius)
{
    // Dropping the old entry first keeps one sphere per id, so setting an id again moves its
    // sphere.
    RemoveProtectedZone(id);
    ProtectedZones.push_back({id, center, radius});
}

void VoxelScene::RemoveProtectedZone(int id)
{
    std::erase_if(ProtectedZones, [&](const ProtectedSphere& zone) { return zone.id == id; });
}

bool VoxelScene::HasProtectedOverlap(Vec3 center, float reach)
{
    // Touching counts as overlap: a zone of radius 3 and a reach of 1 still meet at a distance of
    // 4.
    return std::any_of(ProtectedZones.begin(), ProtectedZones.end(),
                       [&](const ProtectedSphere& zone) { return glm::distance(center, zone.center) <= zone.radius + reach; });
}

} // namespace Korvane::Voxels
