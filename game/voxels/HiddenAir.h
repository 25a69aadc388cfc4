#pragma once
#include "game/voxels/VoxelStore.h"

namespace Korvane::Voxels {

/// The air within a small body that no air from outside reaches: nobody sees the faces in it, so there are none.
class HiddenAir {
public:
    static constexpr int MostCells = 64; ///< along each axis: a row is one word

    explicit HiddenAir(const VoxelStore::Reader& cells);

    /// A bit for each cell from x = 0 on. Outside the body, nothing is hidden.
    uint64_t Row(int y, int z) const
    {
        return y < 0 || z < 0 || y >= dims.y || z >= dims.z ? 0 : rows[y + static_cast<size_t>(z) * dims.y];
    }
    bool Holds(Int3 cell) const { return cell.x >= 0 && cell.x < MostCells && Row(cell.y, cell.z) >> cell.x & 1; }
    bool IsSameIn(const HiddenAir& other, Int3 min, Int3 end) const;

private:
    Int3 dims;
    std::vector<uint64_t> rows;
};

} // namespace Korvane::Voxels
