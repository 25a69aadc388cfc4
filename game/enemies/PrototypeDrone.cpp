#include "game/enemies/PrototypeDrone.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/LooseBody.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/RobotDrone.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

using Voxels::VoxelType, Voxels::VoxelWorld;

VoxelType RobotAt(Int3 cell)
{
    const auto [x, y, z] = std::array{cell.x, cell.y, cell.z};
    if (z <= 2 && y >= 4 && y <= 6 && (x == 4 || x == 5))
        return VoxelType::Air; // the way to the core
    if (glm::length(Vec3(x, y, z) - Vec3{4.5f, 5, 4.5f}) <= 1.6f)
        return VoxelType::RobotCore;
    if (z == 6 && x == 7 && y >= 8) // mast
        return y == 9 ? VoxelType::Thruster : VoxelType::ReinforcedMetal;
    const bool foot = (x <= 1 || x >= 8) && (z == 1 || z == 2 || z == 6 || z == 7);
    if (y <= 1 && foot)
        return y == 0 ? VoxelType::Thruster : VoxelType::ReinforcedMetal;
    if (y < 2 || y > 7)
        return VoxelType::Air;
    if (y == 2 || y == 7)
        return VoxelType::ReinforcedMetal;
    return z == 0 && y == 6 && (x < 3 || x > 6) ? VoxelType::Thruster : VoxelType::RobotArmor;
}

} // namespace

VoxelWorld& BuildPrototypeDrone(SceneObject* root, Vec3 center)
{
    SceneObject& object = SceneObject::Create("Target: Prototype Drone", root);
    object.SetLayer(KorvaneLayers::Enemy);
    object.Pose().SetPosition(center - Vec3{1.25f, 0, 1.125f});
    auto& world = object.Add<VoxelWorld>();
    world.Init({10, 10, 9}, Voxels::Connectivity::Core);
    world.ExcludeFromLightBake = true;
    world.EmissionScale = 2.6f;
    world.Fill([](Voxels::ChunkCells& chunk) { chunk.Each(RobotAt); });
    object.Add<LooseBody>().SetKinematic(true);
    object.Add<RobotDrone>();
    return world;
}

} // namespace Korvane::Gameplay
