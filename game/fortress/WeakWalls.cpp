#include "game/fortress/WeakWalls.h"

#include "game/pilot/ScanTarget.h"

namespace Korvane::Facility {

void WeakWalls::AddGrate(FacilityBuilder::FacilityLayout& layout, const FacilityBox& corridor, Vec3 at)
{
    constexpr float Thickness = 1.5f, Radius = 1;
    Add(layout.AddSlab(corridor, at, Thickness, BoxKind::Grate), Radius, "GRATE");
}

void WeakWalls::AddBulkhead(FacilityBuilder::FacilityLayout& layout, const FacilityBox& corridor, Vec3 at)
{
    constexpr float Thickness = 2, Radius = 1.25f;
    Add(layout.AddSlab(corridor, at, Thickness, BoxKind::Bulkhead), Radius, "BULKHEAD");
}

SceneObject& WeakWalls::Mark(SceneObject& root, Voxels::VoxelWorld& shell) const
{
    constexpr float BreachedShare = 0.6f;
    SceneObject& markers = SceneObject::Create("Scan Targets", root);
    for (const Wall& wall : walls)
        Gameplay::ScanTarget::Create(markers, wall.place, Gameplay::ScanKind::WeakWall, wall.label)
            .WatchBarrier(shell, wall.radius, BreachedShare);
    return markers;
}

} // namespace Korvane::Facility
