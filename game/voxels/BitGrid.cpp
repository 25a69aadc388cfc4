#include "game/voxels/BitGrid.h"

#include "engine/jobs/Jobs.h"
#include "game/voxels/BitRows.h"

#include <cstring>

namespace Korvane::Voxels {
namespace {

constexpr int Size = VoxelStore::PageSize;

/// Calls `round(shift)` until set bits have spread `by` cells to both sides: what has spread so far moves on as a whole.
template <class Round> void InRounds(int by, Round&& round)
{
    for (int reached = 0; reached < by;) {
        const int shift = std::min(by - reached, 2 * reached + 1);
        round(shift);
        reached += shift;
    }
}

} // namespace

BitGrid BitGrid::AirOf(const VoxelStore::Reader& cells)
{
    constexpr uint8_t Air[Size] = {};
    BitGrid air(cells.Dims());
    const Int3 pages = (air.dims + Size - 1) / Size;
    Jobs::For(pages.z, 1, [&](int pageZ) {
        for (int pageY = 0; pageY < pages.y; ++pageY)
            for (int pageX = 0; pageX < pages.x; ++pageX) {
                const Int3 first = Int3{pageX, pageY, pageZ} * Size, count = glm::min(air.dims - first, Int3{Size});
                const VoxelStore::Reader::Cells page = cells.CellsOf({pageX, pageY, pageZ});
                for (int z = 0; z < count.z; ++z)
                    for (int y = 0; y < count.y; ++y) {
                        uint8_t row[Size];
                        std::memset(row, 1, Size);
                        std::memcpy(row, page.first + y * page.row + z * page.layer, count.x);
                        air.Row(first.y + y, first.z + z)[first.x >> 6] |= uint64_t{BitRows::Equal(row, Air)} << (first.x & 63);
                    }
            }
    });
    return air;
}

/// Lines of words that lie `apart`, each to those beside it.
void BitGrid::SpreadLines(uint64_t* first, int count, size_t apart, int by) const
{
    std::vector<uint64_t> now(words * count), before;
    for (int i = 0; i < count; ++i)
        std::copy_n(first + i * apart, words, &now[words * i]);
    InRounds(by, [&](int shift) {
        before = now;
        const size_t step = words * std::min(shift, count);
        for (size_t i = step; i < now.size(); ++i) {
            now[i] |= before[i - step];
            now[i - step] |= before[i];
        }
    });
    for (int i = 0; i < count; ++i)
        std::copy_n(&now[words * i], words, first + i * apart);
}

void BitGrid::Spread(int by)
{
    Jobs::For(dims.z, 4, [&](int z) {
        std::vector<uint64_t> before(words + 2); // with nothing at both ends
        for (int y = 0; y < dims.y; ++y) {
            uint64_t* row = Row(y, z);
            InRounds(by, [&](int shift) {
                std::copy_n(row, words, &before[1]);
                for (size_t i = 0; i < words; ++i)
                    row[i] |= before[i + 1] << shift | before[i] >> (64 - shift) | before[i + 1] >> shift |
                              before[i + 2] << (64 - shift);
            });
            row[words - 1] &= Last();
        }
        SpreadLines(Row(0, z), dims.y, words, by);
    });
    Jobs::For(dims.y, 4, [&](int y) { SpreadLines(Row(y, 0), dims.z, words * dims.y, by); });
}

} // namespace Korvane::Voxels
