#pragma once
#include "game/common/SeededStream.h"
#include "game/voxels/VoxelWorld.h"

/// What grows in caves: small worlds of their own, so that they can be shot off the rock. Their lowest two layers sit
/// inside it and hold the rest.
namespace Korvane::Sandbox::CaveFormations {

/// A stalactite or stalagmite, bent and tapering.
Voxels::VoxelWorld& Spike(SceneObject& root, const std::string& name, Vec3 basePoint, Vec3 up, float length, float baseRadius,
                          SeededStream& rng, bool glowTip);
/// A cluster of glowing crystals of one colour, with its light.
Voxels::VoxelWorld& Crystals(SceneObject& root, Vec3 basePoint, Vec3 up, Voxels::VoxelType type, SeededStream& rng);

} // namespace Korvane::Sandbox::CaveFormations
