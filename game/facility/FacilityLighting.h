#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"
#include "game/power/AlarmLamps.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

/// Lights a facility once it is carved: each lamp belongs to glowing cells in the walls, and dies with them. On backup power,
/// red lamps over doors and along walls are all there is.
namespace Korvane::Facility::FacilityLighting {

/// `planet`: 1 to 3; it chooses the colours.
AlarmLamps Place(SceneObject& root, Voxels::VoxelWorld& shell, const FacilityBuilder::FacilityLayout& layout, int planet);
/// Paints an emergency lamp onto a surface and lights it. `along`: the way its strip runs.
Light& WallLamp(SceneObject& parent, Voxels::VoxelWorld& world, Vec3 surface, Vec3 outward, Vec3 along, float intensity,
                float range);

} // namespace Korvane::Facility::FacilityLighting
