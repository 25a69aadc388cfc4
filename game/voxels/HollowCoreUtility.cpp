#include "game/voxels/HollowCoreUtility.h"

#include "game/voxels/BitGrid.h"
#include "game/voxels/VoxelWorld.h"

#include <bit>
#include <cstring>

namespace Korvane::Voxels::HollowCoreUtility {

namespace {

constexpr auto Bedrock = static_cast<uint8_t>(VoxelType::Bedrock);
constexpr int Size = VoxelStore::PageSize;

/// Calls `found(cell, inside)` for each row of a page, up to 16 cells from `cell` on, that has some inside: a bit each.
class Inside {
public:
    Inside(const VoxelWorld& world, int shellDepth)
        : from(world.OutsideSolid() ? 0 : shellDepth), end(world.Dims - from),
          isThin(!world.IsInitialized() || shellDepth <= 0 ||
                 std::min({world.Dims.x, world.Dims.y, world.Dims.z}) < shellDepth + from.x + 1),
          near(isThin ? BitGrid(Int3{0}) : BitGrid::AirOf(world.VoxelReader()))
    {
        if (!isThin)
            near.Spread(shellDepth);
    }

    template <class Row> void EachRow(Int3 page, Row&& found) const
    {
        const Int3 first = page * Size, a = glm::max(first, from), b = glm::min(first + Size, end);
        if (isThin || a.x >= b.x)
            return;
        const uint32_t within = (1u << (b.x - first.x)) - (1u << (a.x - first.x));
        for (int z = a.z; z < b.z; ++z)
            for (int y = a.y; y < b.y; ++y)
                if (const uint32_t inside = ~near.Sixteen(first.x, y, z) & within)
                    found(Int3{first.x, y, z}, inside);
    }

private:
    Int3 from, end;
    bool isThin;
    BitGrid near; ///< air, and what is too close to it
};

template <class Page> void EachPage(const VoxelWorld& world, Page&& page)
{
    const Int3 pages = (world.Dims + Size - 1) / Size;
    for (int z = 0; z < pages.z; ++z)
        for (int y = 0; y < pages.y; ++y)
            for (int x = 0; x < pages.x; ++x)
                page(Int3{x, y, z});
}

int Harden(uint8_t* row, uint32_t cells)
{
    int changed = 0;
    for (; cells; cells &= cells - 1)
        changed += std::exchange(row[std::countr_zero(cells)], Bedrock) != Bedrock;
    return changed;
}

} // namespace

int StampHollowCore(VoxelWorld& world, int shellDepth, bool markDirty)
{
    const Inside inside(world, shellDepth);
    int count = 0;
    world.EnsureCanMutate();
    EachPage(world, [&](Int3 page) {
        if (!world.IsPaged())
            return inside.EachRow(
                page, [&](Int3 cell, uint32_t cells) { count += Harden(&world.VoxelData()[world.Index(cell)], cells); });
        std::array<uint8_t, VoxelStore::PageCells> bytes;
        const VoxelStore::Reader::Cells old = world.VoxelReader().CellsOf(page);
        for (int row = 0; row < Size * Size; ++row)
            std::memcpy(&bytes[row * Size], old.first + row % Size * old.row + row / Size * old.layer, Size);
        int changed = 0;
        inside.EachRow(page, [&](Int3 cell, uint32_t cells) {
            changed += Harden(&bytes[VoxelStore::Within(cell.x, cell.y, cell.z)], cells);
        });
        if (changed)
            world.SetPage(page, bytes, 0);
        count += changed;
    });
    if (markDirty && count)
        world.MarkAllDirty();
    return count;
}

int SealHollowCore(VoxelWorld& world, int shellDepth)
{
    const Inside inside(world, shellDepth);
    int count = 0;
    EachPage(world, [&](Int3 page) {
        inside.EachRow(page, [&](Int3 cell, uint32_t cells) {
            for (; cells; cells &= cells - 1) {
                const Int3 at = cell + Int3{std::countr_zero(cells), 0, 0};
                world.SealedCells()[world.Index(at)] = true;
                count += world.Get(at) != VoxelType::Bedrock;
            }
        });
    });
    return count;
}

} // namespace Korvane::Voxels::HollowCoreUtility
