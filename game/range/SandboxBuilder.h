#pragma once
#include "game/voxels/VoxelWorld.h"

namespace Engine {
class PointLight;
}

namespace Korvane::Sandbox {

/// The blast range: a rock cavern with things to shoot at, and a wall that hides something.
namespace SandboxBuilder {

inline constexpr float VoxelSize = 0.25f;

void BuildAll(SceneObject& root);

Voxels::VoxelWorld& BuildTerrain(SceneObject& root);
Voxels::VoxelWorld& BuildPillar(SceneObject& root, Vec3 baseCenter);
void BuildBlockStack(SceneObject& root, Vec3 baseCenter);
/// The prototype drone: armour round a core, hovering. Caves and missing models use it too.
Voxels::VoxelWorld& BuildRobot(SceneObject& root, Vec3 center);
void BuildLights(SceneObject& root);

PointLight& AddLight(SceneObject& root, const std::string& name, Vec3 pos, Color color, float intensity, float range,
                     bool shadows = false);
/// Counts, meshes and solidifies a world whose cells are set.
void Finish(Voxels::VoxelWorld& world);

} // namespace SandboxBuilder
} // namespace Korvane::Sandbox
