#pragma once
#include "game/voxels/VoxelPalette.h"

#include <span>

namespace Korvane::Monuments {

/// The hive has grown from the same stuff that ruins are built of, but here it lives: ribs of polished chitin, wet resin between
/// them, and honey that glows wherever there was a crystal.
std::span<const Voxels::VoxelPaletteEntry> HiveMaterials();

} // namespace Korvane::Monuments
