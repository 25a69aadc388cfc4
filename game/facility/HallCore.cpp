#include "game/facility/HallCore.h"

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
    const Vec3 heart = Pose().Position();
    const Vec3 along{b.x - a.x, 0, b.z - a.z}, toHeart{heart.x - a.x, 0, heart.z - a.z};
    const Vec3 nearest = along * Clamp01(glm::dot(toHeart, along) / std::max(glm::dot(along, along), 1e-6f));
    if (shell != &world || damage >= BlowsAt || glm::distance(toHeart, nearest) > heartRadius + radius ||
        std::max(a.y, b.y) + radius < heartBottom || std::min(a.y, b.y) - radius > heartTop)
        return;
    damage += radius * radius;
    if (damage >= BlowsAt)
        Blown(*this);
}

} // namespace Korvane::Facility
