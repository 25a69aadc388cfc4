#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityBox.h"

#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility::MachineHallBuilder {

/// Galleries along the walls of a long hall, and bridges across a wide one.
std::vector<Voxels::VoxelWorld*> Dress(SceneObject& content, const FacilityBox& hall);

} // namespace Korvane::Facility::MachineHallBuilder
