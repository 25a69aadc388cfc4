#pragma once
#include "game/voxels/VoxelPalette.h"
#include "game/voxels/VoxelStore.h"

#include <array>
#include <cstring>

namespace Korvane::Voxels {

/// The cells of one chunk while it is filled; see `VoxelWorld::Fill`. All places are cells of the world.
class ChunkCells {
public:
    Int3 min{0}, end{0}; ///< `end` is cut off at the world's edge and itself lies outside

    VoxelType Get(Int3 cell) const { return static_cast<VoxelType>(bytes[VoxelStore::Within(cell.x, cell.y, cell.z)]); }
    void Set(Int3 cell, VoxelType type) { bytes[VoxelStore::Within(cell.x, cell.y, cell.z)] = static_cast<uint8_t>(type); }

    /// As much of a box as lies in this chunk; `to` is not part of it.
    void Box(Int3 from, Int3 to, VoxelType type)
    {
        from = glm::max(from, min);
        to = glm::min(to, end);
        if (to.x <= from.x)
            return;
        for (int z = from.z; z < to.z; ++z)
            for (int y = from.y; y < to.y; ++y)
                std::memset(&bytes[VoxelStore::Within(from.x, y, z)], static_cast<int>(type), static_cast<size_t>(to.x - from.x));
    }

    /// Makes every cell what `rule(cell)` answers with.
    template <class Rule> void Each(Rule&& rule)
    {
        for (int z = min.z; z < end.z; ++z)
            for (int y = min.y; y < end.y; ++y)
                for (int x = min.x; x < end.x; ++x)
                    Set({x, y, z}, rule(Int3{x, y, z}));
    }

    /// All 16³, x fastest, then y, then z; those outside the world don't count.
    std::span<uint8_t, VoxelStore::PageCells> Bytes() { return bytes; }

private:
    std::array<uint8_t, VoxelStore::PageCells> bytes;
};

} // namespace Korvane::Voxels
