#include "game/halls/HallCore.h"

#include "engine/core/SceneObject.h"

namespace Korvane::Facility {

void HallCore::Created()
{
    shell = Object().Get<Voxels::VoxelWorld>();
    Voxels::VoxelWorld::Carving.Add(
        *this, [this](Voxels::VoxelWorld& world, Vec3 a, Vec3 b, float radius, auto...) { OnCarving(world, a, b, radius); });
}

void HallCore::OnCarving(Voxels::VoxelWorld& world, Vec3 a, Vec3 b, float radius)
{
    if (!shell)
        return Voxels::VoxelWorld::Carving.Remove(*this);
    constexpr Vec3 Ground{1, 0, 1};
    const float distance = DistanceToSegment(Pose().Position() * Ground, a * Ground, b * Ground);
    if (shell != &world || damage >= BlowsAt || distance > heartRadius + radius || std::max(a.y, b.y) + radius < heartBottom ||
        std::min(a.y, b.y) - radius > heartTop)
        return;
    damage += radius * radius;
    if (damage >= BlowsAt)
        Blown(*this);
}

} // namespace Korvane::Facility
