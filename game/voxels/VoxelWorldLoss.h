#pragma once
#include "game/voxels/SeveredCable.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

/// The cells that one hit takes out of a world, for its caller and for everything that follows from it.
struct VoxelWorld::Loss {
    const CarveRules& rules;
    Carved* carved = nullptr;  ///< the caller's list, or none
    int* coreBudget = nullptr; ///< what the shot may still take from a boss core; none: all of it
    int cells = 0;
    bool IsRecording() const { return carved && carved->HasRoom(); }
    bool lampGone = false; ///< one of them lit its surroundings
    SeveredCable cable;
};

} // namespace Korvane::Voxels
