#pragma once
#include "game/props/PropSpec.h"
#include "game/voxels/VoxelPalette.h"

/// What props are made of, place by place: metres from the middle of the floor on which they stand.
namespace Korvane::Facility::PropShapes {

Voxels::VoxelType Sample(PropKind kind, int variant, Vec3 p);

/// Drums and silos burst into seven pieces of their hull. Below 0: a cell that flies off by itself.
inline constexpr int CanisterPieces = 7;
int CanisterPiece(PropKind kind, Vec3 p);

} // namespace Korvane::Facility::PropShapes
