#pragma once
#include "game/facility/FacilityLayout.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility::FacilityBuilder {

/// The one world that a facility's rock, walls and floors are. The plan must be measured.
Voxels::VoxelWorld& BuildShell(SceneObject& root, const FacilityLayout& layout);
/// How every piece of a facility looks. Call it before the piece is filled.
void Finish(Voxels::VoxelWorld& world);

} // namespace Korvane::Facility::FacilityBuilder
