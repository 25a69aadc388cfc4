#pragma once
#include "game/voxels/CellBox.h"
#include "game/voxels/VoxelPalette.h"
#include "game/voxels/VoxelStore.h"

#include <array>
#include <vector>

namespace Korvane::Voxels {

/// Some materials, ready to be looked for.
struct MaterialSet {
    std::array<bool, 256> holds{};

    template <class Rule> static MaterialSet Where(Rule&& rule)
    {
        MaterialSet set;
        for (int type = 0; type < 256; ++type)
            set.holds[type] = rule(static_cast<VoxelType>(type));
        return set;
    }
};

/// The cells of a box that are of one of these materials. A million cells take less than a millisecond.
std::vector<Int3> FindCells(const VoxelStore::Reader& cells, const CellBox& box, const MaterialSet& wanted);

} // namespace Korvane::Voxels
