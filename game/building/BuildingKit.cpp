#include "game/building/BuildingKit.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"

namespace Korvane::Building {

using Voxels::VoxelWorld;

VoxelWorld& NewBody(SceneObject& root, const std::string& name, Vec3 baseCenter, Int3 size, Voxels::Connectivity mode,
                    float voxelSize)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPosition(baseCenter - Vec3{static_cast<float>(size.x), 0, static_cast<float>(size.z)} * (voxelSize / 2));
    auto& world = object.Add<VoxelWorld>();
    world.Init(size, mode, false, false, voxelSize);
    return world;
}

VoxelWorld& NewTerrain(SceneObject& root, const std::string& name, Vec3 corner, Int3 size, float voxelSize)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPosition(corner);
    auto& world = object.Add<VoxelWorld>();
    // Most of it is plain rock: in pages it takes a tenth of the memory, and buried ones are never looked at again.
    world.Init(size, Voxels::Connectivity::None, true, false, voxelSize, true);
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = 1;
    return world;
}

PointLight& AddLight(SceneObject& root, const std::string& name, Vec3 pos, Color color, float intensity, float range,
                     bool shadows)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPosition(pos);
    auto& light = object.Add<PointLight>(color, intensity, range);
    light.shadows = shadows;
    return light;
}

} // namespace Korvane::Building
