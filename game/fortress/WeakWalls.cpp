#include "game/fortress/WeakWalls.h"

#include "game/pilot/ScanTarget.h"

namespace Korvane::Facility {
namespace {

/// What is watched round a barrier's middle: by the time that most of it is gone, a craft fits through.
constexpr float Passage = 1.75f, BreachedShare = 0.85f; // metres, and of the cells there

} // namespace

void WeakWalls::AddGrate(FacilityBuilder::FacilityLayout& layout, const FacilityBox& corridor, Vec3 at)
{
    constexpr float Thickness = 1.5f;
    Add(layout.AddSlab(corridor, at, Thickness, BoxKind::Grate), Passage, "GRATE");
}

void WeakWalls::AddBulkhead(FacilityBuilder::FacilityLayout& layout, const FacilityBox& corridor, Vec3 at)
{
    constexpr float Thickness = 2;
    Add(layout.AddSlab(corridor, at, Thickness, BoxKind::Bulkhead), Passage, "BULKHEAD");
}

SceneObject& WeakWalls::Mark(SceneObject& root, Voxels::VoxelWorld& shell) const
{
    SceneObject& markers = SceneObject::Create("Scan Targets", root);
    for (const Wall& wall : walls)
        Gameplay::ScanTarget::Create(markers, wall.place, Gameplay::ScanKind::WeakWall, wall.label)
            .WatchBarrier(shell, wall.radius, BreachedShare);
    return markers;
}

} // namespace Korvane::Facility
