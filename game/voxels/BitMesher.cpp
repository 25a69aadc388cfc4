#include "game/voxels/BitMesher.h"

namespace Korvane::Voxels {

namespace {

constexpr uint8_t Nothing[16] = {};

} // namespace

BitMesher::BitMesher(const VoxelMeshJob& j) : job(j), extent(j.End() - j.chunkMin)
{
    Gather();
    FindLayers();
    if (layers == decltype(layers){})
        return; // all air, or buried
    GatherHeat();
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
            uint32_t solid = (*before != 0) | (BitRows::Equal(row, Nothing) ^ 0xFFFFu) << 1 | (*behind != 0) << (Padded - 1);
            if (job.hidden) {
                const uint64_t hidden = job.hidden->Row(at.y, at.z);
                solid |= (job.chunkMin.x > 0 ? hidden >> (job.chunkMin.x - 1) : hidden << 1) & 0x3FFFF;
            }
            const uint32_t first = solid & 1, last = solid >> (Padded - 1);
            firsts |= first << j;
            lasts |= last << j;
            alongX[k][j] = solid;
            if (k > 0 && j > 0 && k <= Size && j <= Size)
                std::memcpy(cells[k - 1][j - 1], row, Size);
        }
        alongY[k][0] = firsts;
        alongY[k][Padded - 1] = lasts;
    }
}

void BitMesher::FindLayers()
{
    uint32_t right = 0, left = 0;
    for (int z = 1; z <= Size; ++z)
        for (int y = 1; y <= Size; ++y) {
            const uint32_t row = alongX[z][y], inner = row & 0x1FFFE;
            right |= row & ~(row >> 1);
            left |= row & ~(row << 1);
            layers[2] |= ((inner & ~alongX[z][y + 1]) != 0) << (y - 1);
            layers[3] |= ((inner & ~alongX[z][y - 1]) != 0) << (y - 1);
            layers[4] |= ((inner & ~alongX[z + 1][y]) != 0) << (z - 1);
            layers[5] |= ((inner & ~alongX[z - 1][y]) != 0) << (z - 1);
        }
    layers[0] = static_cast<uint16_t>(right >> 1);
    layers[1] = static_cast<uint16_t>(left >> 1);
}

void BitMesher::GatherHeat()
{
    const Int3 page = job.chunkMin / Size;
    uint8_t uniform = 1;
    if (job.heat.Length() == 0 || (job.heat.IsUniform(page, uniform) && uniform == 0))
        return;
    const auto source = job.heat.CellsOf(page);
    std::memset(heat, 0, sizeof heat);
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y) {
            std::memcpy(heat[z][y], source.first + y * source.row + z * source.layer, extent.x);
            cold &= std::memcmp(heat[z][y], Nothing, Size) == 0;
        }
}

/// Makes the rows along y from those along x.
void BitMesher::Turn()
{
    Cube inner;
    for (int k = 0; k < Size; ++k)
        for (int j = 0; j < Size; ++j)
            inner[k][j] = static_cast<uint16_t>(alongX[k + 1][j + 1] >> 1);
    const Cube turned = BitRows::SwapXY(inner);
    constexpr uint32_t Last = 1 << (Padded - 1);
    for (int k = 0; k < Size; ++k) {
        const uint32_t below = alongX[k + 1][0], above = alongX[k + 1][Padded - 1];
        for (int i = 0; i < Size; ++i)
            alongY[k + 1][i + 1] =
                static_cast<uint32_t>(turned[k][i]) << 1 | (below >> (i + 1) & 1) | (above >> (i + 1) & 1 ? Last : 0);
    }
    for (const int end : {0, Padded - 1})
        for (int i = 1; i <= Size; ++i) {
            alongY[end][i] = 0;
            for (int j = 0; j < Padded; ++j)
                alongY[end][i] |= (alongX[end][j] >> i & 1) << j;
        }
}

ChunkMask BitMesher::Solid() const
{
    ChunkMask mask{};
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y)
            mask[y | z << 4] = static_cast<uint16_t>(~BitRows::Equal(cells[z][y], Nothing) & ((1 << extent.x) - 1));
    return mask;
}

} // namespace Korvane::Voxels
