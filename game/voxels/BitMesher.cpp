#include "game/voxels/BitMesher.h"

#include <algorithm>

namespace Korvane::Voxels {

namespace {

constexpr uint8_t Nothing[16] = {};

} // namespace

BitMesher::BitMesher(const VoxelMeshJob& j) : job(j), extent(j.End() - j.chunkMin)
{
    Gather();
    FindFaces();
    if (std::ranges::count(layers, 0) == std::ssize(layers))
        return; // all air, or buried
    Compare();
    GatherHeat();
    GradeRoom();
    Turn();
}

void BitMesher::Gather()
{
    const Int3 chunk = job.chunkMin / Size;
    const auto nowhere = VoxelStore::Reader::Uniform(job.outsideSolid);
    VoxelStore::Reader::Cells pages[3][3][3];
    for (int z = 0; z < 3; ++z)
        for (int y = 0; y < 3; ++y)
            for (int x = 0; x < 3; ++x) {
                const Int3 page = chunk + Int3{x, y, z} - 1;
                const bool inside =
                    glm::all(glm::greaterThanEqual(page, Int3{0})) && glm::all(glm::lessThan(page * Size, job.dims));
                pages[z][y][x] = inside ? job.voxels.CellsOf(page) : nowhere;
            }

    View &x = views[0], &y = views[1], &z = views[2];
    for (int i = 0; i < Padded; ++i)
        z.solid[0][i] = z.solid[Padded - 1][i] = 0;
    for (int k = 0; k < Padded; ++k) {
        uint32_t firsts = 0, lasts = 0; // the cells before and behind each row
        for (int j = 0; j < Padded; ++j) {
            const Int3 at = job.chunkMin + Int3{0, j - 1, k - 1};
            uint8_t outside[Size];
            const uint8_t *row = outside, *before = outside, *behind = outside;
            if (at.y >= job.dims.y || at.z >= job.dims.z) {
                std::memset(outside, job.outsideSolid, Size);
            } else {
                const auto* near = pages[(k + Size - 1) / Size][(j + Size - 1) / Size];
                const auto rowOf = [&](int page) {
                    return near[page].first + (at.y & 15) * near[page].row + (at.z & 15) * near[page].layer;
                };
                before = rowOf(0) + (chunk.x > 0 ? Size - 1 : 0);
                row = rowOf(1);
                behind = rowOf(2);
                if (extent.x < Size) { // the row's end is not ours to read
                    std::memset(outside, job.outsideSolid, Size);
                    std::memcpy(outside, row, extent.x);
                    row = outside;
                }
            }
            const uint32_t first = *before != 0, last = *behind != 0;
            firsts |= first << j;
            lasts |= last << j;
            x.solid[k][j] = first | (BitRows::Equal(row, Nothing) ^ 0xFFFFu) << 1 | last << (Padded - 1);
            z.solid[0][j] |= first << k;
            z.solid[Padded - 1][j] |= last << k;
            if (k > 0 && j > 0)
                std::memcpy(cells[k - 1][j - 1], row, Size);
        }
        y.solid[k][0] = firsts;
        y.solid[k][Padded - 1] = lasts;
    }
}

void BitMesher::FindFaces()
{
    const auto& solid = views[0].solid;
    uint32_t right = 0, left = 0;
    for (int z = 1; z <= Size; ++z)
        for (int y = 1; y <= Size; ++y) {
            const uint32_t row = solid[z][y], inner = row & 0x1FFFE;
            right |= row & ~(row >> 1);
            left |= row & ~(row << 1);
            layers[2] |= ((inner & ~solid[z][y + 1]) != 0) << (y - 1);
            layers[3] |= ((inner & ~solid[z][y - 1]) != 0) << (y - 1);
            layers[4] |= ((inner & ~solid[z + 1][y]) != 0) << (z - 1);
            layers[5] |= ((inner & ~solid[z - 1][y]) != 0) << (z - 1);
        }
    layers[0] = static_cast<uint16_t>(right >> 1);
    layers[1] = static_cast<uint16_t>(left >> 1);
}

void BitMesher::Compare()
{
    View& view = views[0];
    for (int z = 0; z < Size; ++z)
        for (int y = 0; y < Size; ++y) {
            const uint8_t* row = cells[z][y];
            view.sameU[z][y] = BitRows::Equal(row, row + 1); // a quad never goes on behind the row's end
            view.sameB[z][y] = BitRows::Equal(row, cells[z][y + 1]);
            view.sameA[z][y] = BitRows::Equal(row, cells[z + 1][y]);
        }
}

void BitMesher::GatherHeat()
{
    const Int3 page = job.chunkMin / Size;
    uint8_t uniform = 1;
    if (job.heat.IsUniform(page, uniform) && uniform == 0)
        return;
    const auto source = job.heat.CellsOf(page);
    std::memset(heat, 0, sizeof heat);
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y) {
            std::memcpy(heat[z][y], source.first + y * source.row + z * source.layer, extent.x);
            cold &= std::memcmp(heat[z][y], Nothing, Size) == 0;
        }
    if (cold)
        return;

    Cube scorched{};
    for (int z = 0; z < Size; ++z)
        for (int y = 0; y < Size; ++y) {
            views[0].hot[z][y] = 0;
            for (int x = 0; x < Size; ++x) {
                views[0].hot[z][y] |= (heat[z][y][x] > 1) << x;
                scorched[z][y] |= (heat[z][y][x] & 1) << x;
            }
        }
    TellApart(scorched);
}

void BitMesher::GradeRoom()
{
    const Int3 from = glm::max(job.roomMin - job.chunkMin, Int3{0}), to = glm::min(job.roomMax - job.chunkMin, extent);
    inRoom = glm::all(glm::lessThan(from, to));
    if (!inRoom || (from == Int3{0} && to == extent))
        return;
    Cube graded{};
    for (int z = from.z; z < to.z; ++z)
        for (int y = from.y; y < to.y; ++y)
            for (int x = from.x; x < to.x; ++x)
                graded[z][y] |= job.Graded(job.chunkMin + Int3{x, y, z}, cells[z][y][x]) << x;
    TellApart(graded);
}

/// Marked cells no longer look like unmarked ones.
void BitMesher::TellApart(const Cube& marked)
{
    View& view = views[0];
    for (int z = 0; z < Size; ++z)
        for (int y = 0; y < Size; ++y) {
            const uint16_t row = marked[z][y];
            view.sameU[z][y] &= ~(row ^ row >> 1);
            view.sameB[z][y] &= ~(row ^ marked[z][std::min(y + 1, Size - 1)]);
            view.sameA[z][y] &= ~(row ^ marked[std::min(z + 1, Size - 1)][y]);
        }
}

/// Makes the views along y and z from the one along x.
void BitMesher::Turn()
{
    const View& x = views[0];
    View &y = views[1], &z = views[2];
    y.sameU = BitRows::SwapXY(x.sameB);
    y.sameA = BitRows::SwapXY(x.sameA);
    y.sameB = BitRows::SwapXY(x.sameU);
    z.sameU = BitRows::SwapXZ(x.sameA);
    z.sameA = BitRows::SwapXZ(x.sameU);
    z.sameB = BitRows::SwapXZ(x.sameB);
    if (!cold) {
        y.hot = BitRows::SwapXY(x.hot);
        z.hot = BitRows::SwapXZ(x.hot);
    }

    Cube inner;
    for (int k = 0; k < Size; ++k)
        for (int j = 0; j < Size; ++j)
            inner[k][j] = static_cast<uint16_t>(x.solid[k + 1][j + 1] >> 1);
    const Cube innerY = BitRows::SwapXY(inner), innerZ = BitRows::SwapXZ(inner);
    static constexpr uint32_t Bit[Size] = {2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 8192, 16384, 32768, 65536};
    constexpr uint32_t Last = 1 << (Padded - 1);
    for (int k = 0; k < Size; ++k) {
        const uint32_t below = x.solid[k + 1][0], above = x.solid[k + 1][Padded - 1];
        for (int i = 0; i < Size; ++i)
            y.solid[k + 1][i + 1] = innerY[k][i] << 1 | (below & Bit[i] ? 1 : 0) | (above & Bit[i] ? Last : 0);
        for (int j = 0; j < Size; ++j)
            z.solid[k + 1][j + 1] =
                innerZ[k][j] << 1 | (x.solid[0][j + 1] & Bit[k] ? 1 : 0) | (x.solid[Padded - 1][j + 1] & Bit[k] ? Last : 0);
    }
    for (const int end : {0, Padded - 1})
        for (int i = 1; i <= Size; ++i) {
            y.solid[end][i] = z.solid[i][end] = 0;
            for (int j = 0; j < Padded; ++j) {
                y.solid[end][i] |= (x.solid[end][j] >> i & 1) << j;
                z.solid[i][end] |= (x.solid[j][end] >> i & 1) << j;
            }
        }
}

ChunkMask BitMesher::Solid() const
{
    ChunkMask mask{};
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y)
            mask[y | z << 4] = static_cast<uint16_t>(views[0].solid[z + 1][y + 1] >> 1 & ((1 << extent.x) - 1));
    return mask;
}

} // namespace Korvane::Voxels
