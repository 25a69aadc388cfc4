#include "game/voxels/VoxelScene.h"

#include "engine/core/SceneObject.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Sane.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

// ---- Shots ----------------------------------------------------------------------------------------------------------

void VoxelScene::BeginShot(ShotKind kind, float power)
{
    Rules.shot = kind;
    Rules.shotPower = power;
    Rules.shotId = ++lastShotId;
}

// ---- Carving and melting --------------------------------------------------------------------------------------------

int VoxelScene::CarveAll(Vec3 centre, float radius, std::vector<CarvedVoxel>* carved, int maxRecord, bool coarseFloor,
                         bool structureOnly)
{
    return CarveCapsuleAll(centre, centre, radius, carved, maxRecord, coarseFloor, structureOnly);
}

int VoxelScene::CarveCapsuleAll(Vec3 a, Vec3 b, float radius, std::vector<CarvedVoxel>* carved, int maxRecord, bool coarseFloor,
                                bool structureOnly)
{
    if (!(radius > 0) || !IsSane(radius) || !IsSane(a) || !IsSane(b))
        return 0;
    const Vec3 middle = (a + b) * 0.5f;
    const float halfLength = glm::distance(a, b) * 0.5f;
    const CarveRules rules = Rules;
    const CarveScope fresh{CarveRules{}}; // for all that others do on hearing of it
    int removed = 0;
    const std::vector<Ref<VoxelWorld>> worlds = All; // a carve may free worlds, make new ones, and carve again
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!world || world->IsCondemned() || !world->IsInitialized())
            continue;
        if ((rules.skipVolatileProps && world->IsVolatileProp) || (structureOnly && world->IsCombatTarget()) ||
            (rules.skipFragments && world->Object().Layer() == KorvaneLayers::Fragment) ||
            (!coarseFloor && world->voxelSize >= CoarseVoxelSize))
            continue;
        if (world->SphereTouchesBounds(middle, halfLength + radius / VoxelPalette::MinHardness + world->voxelSize * HeatBand))
            removed += world->Carve(rules, a, b, radius, carved, maxRecord, coarseFloor);
    }
    OnBlastAt(a, b, radius);
    return removed;
}

void VoxelScene::NotifyBlastAt(Vec3 a, Vec3 b, float radius) { OnBlastAt(a, b, radius); }

int VoxelScene::MeltAll(Vec3 centre, float radius, float tickSeconds, std::vector<CarvedVoxel>* carved, int maxRecord)
{
    int melted = 0;
    const std::vector<Ref<VoxelWorld>> worlds = All; // melting may free worlds and make new ones
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!world || world->IsCondemned() || !world->IsInitialized() || world->voxelSize < CoarseVoxelSize)
            continue;
        const float reach = std::max(radius, 0.75f * world->voxelSize);
        if (world->SphereTouchesBounds(centre, world->voxelSize + reach))
            melted += world->MeltSphere(centre, reach, tickSeconds, carved, maxRecord);
    }
    return melted;
}

// ---- Protected spheres ----------------------------------------------------------------------------------------------

void VoxelScene::SetProtectedZone(int id, Vec3 center, float radius)
{
    RemoveProtectedZone(id);
    ProtectedZones.push_back({id, center, radius});
}

void VoxelScene::RemoveProtectedZone(int id)
{
    std::erase_if(ProtectedZones, [&](const ProtectedSphere& zone) { return zone.id == id; });
}

bool VoxelScene::HasProtectedOverlap(Vec3 center, float reach)
{
    return std::any_of(ProtectedZones.begin(), ProtectedZones.end(),
                       [&](const ProtectedSphere& zone) { return glm::distance(center, zone.center) <= zone.radius + reach; });
}

} // namespace Korvane::Voxels
