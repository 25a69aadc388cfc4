#pragma once
#include "game/voxels/VoxelPalette.h"

#include <span>

namespace Korvane::Voxels {

/// How the cells of a world look, whatever their materials are; set before it is meshed.
struct VoxelLooks {
    bool AmbientOcclusion = false; ///< dark corners
    bool GreedyMeshing = false;    ///< merges equal faces; else each cell has a tint of its own
    /// Faces never reach under what hides them. A sun shines in where a world ends, through rock, too, and all that it meets
    /// there throws shadows.
    bool FacesEndWhereHidden = false;
    float ShaderJitter = 0;        ///< how much merged cells still differ from each other, 0..1
    float Weathering = 0;          ///< how stained it is, 0..1
    float EmissionScale = 1;       ///< strength of glowing cells
    bool TechGlitch = false;       ///< its lights tear and drop out
    bool BackupPower = false;      ///< its lamps are nearly dark
    bool DataCoreSpillOff = false; ///< its data cores light nothing around them
    /// What the materials look like in it, and how they light the air; none: as everywhere. The table outlives the world.
    std::span<const VoxelPaletteEntry> Materials;

    VoxelLooks& Looks() { return *this; }
    const VoxelLooks& Looks() const { return *this; }
};

} // namespace Korvane::Voxels
