#include "game/voxels/FindCells.h"

namespace Korvane::Voxels {

std::vector<Int3> FindCells(const VoxelStore::Reader& cells, const CellBox& box, const MaterialSet& wanted)
{
    constexpr int Page = VoxelStore::PageSize;
    std::vector<Int3> found;
    if (box.IsEmpty())
        return found;
    const auto lookThrough = [&](Int3 page) {
        const Int3 corner = page * Page;
        const Int3 from = glm::max(box.min - corner, Int3{0}), to = glm::min(box.max - corner, Int3{Page - 1});
        const VoxelStore::Reader::Cells held = cells.CellsOf(page);
        for (int z = from.z; z <= to.z; ++z)
            for (int y = from.y; y <= to.y; ++y) {
                const uint8_t* row = held.first + y * held.row + z * held.layer;
                for (int x = from.x; x <= to.x; ++x)
                    if (wanted.holds[row[x]])
                        found.push_back(corner + Int3{x, y, z});
            }
    };
    const Int3 first = box.min / Page, last = box.max / Page;
    for (int z = first.z; z <= last.z; ++z)
        for (int y = first.y; y <= last.y; ++y)
            for (int x = first.x; x <= last.x; ++x)
                if (uint8_t value; !cells.IsUniform({x, y, z}, value) || wanted.holds[value])
                    lookThrough({x, y, z});
    return found;
}

} // namespace Korvane::Voxels
