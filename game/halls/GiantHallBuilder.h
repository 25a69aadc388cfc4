#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/SeededStream.h"
#include "game/facility/FacilityBox.h"
#include "game/power/AlarmLamps.h"

#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

/// Finishes a giant hall, whose deck and centrepiece are carved with the shell.
namespace Korvane::Facility::GiantHallBuilder {

Vec3 Point(const FacilityBox& hall, float degrees, float radius, float height); ///< `height`: above its floor
/// Its walls can't be blasted through, except around the mouths.
void Seal(Voxels::VoxelWorld& shell, const FacilityBox& hall, const std::vector<Vec3>& mouths, float mouthHalfWidth);
/// Bridges to the centrepiece, which are returned, and lamps.
std::vector<Voxels::VoxelWorld*> Dress(SceneObject& content, const FacilityBox& hall, const AlarmLamps& lamps,
                                       SeededStream& dice);
/// Open places for enemies: some hunt, some lie in wait.
void Posts(const Voxels::VoxelWorld& shell, const FacilityBox& hall, std::vector<Vec3>& hunters, std::vector<Vec3>& ambush);

} // namespace Korvane::Facility::GiantHallBuilder
