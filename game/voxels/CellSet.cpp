#include "game/voxels/CellSet.h"

#include <climits>

namespace Korvane::Voxels {

void CellSet::Part::Extent(Int3& first, Int3& last) const
{
    unsigned x = 0, y = 0, z = 0; // slices that have cells
    for (int row = 0; row < static_cast<int>(cells.size()); ++row) {
        x |= cells[row];
        y |= (cells[row] != 0) << (row & 15);
        z |= (cells[row] != 0) << (row >> 4);
    }
    first = min + Int3{std::countr_zero(x), std::countr_zero(y), std::countr_zero(z)};
    last = min + Int3{std::bit_width(x), std::bit_width(y), std::bit_width(z)} - 1;
}

void CellSet::Extent(Int3& first, Int3& last) const
{
    first = Int3{INT_MAX};
    last = Int3{INT_MIN};
    for (const Part& part : parts) {
        Int3 from, to;
        part.Extent(from, to);
        first = glm::min(first, from);
        last = glm::max(last, to);
    }
}

} // namespace Korvane::Voxels
