#include "engine/physics/SolidityGrid.h"

namespace Engine {
namespace {

constexpr uint16_t FullRow = 0xFFFF;

/// The cells of a chunk's edge that lie within the grid, as bits.
uint16_t Within(int cells, int chunk)
{
    const int left = cells - chunk * SolidityGrid::ChunkSize;
    return left >= SolidityGrid::ChunkSize ? FullRow : static_cast<uint16_t>((1 << left) - 1);
}

} // namespace

void SolidityGrid::Resize(Int3 to)
{
    cells = glm::max(to, Int3{0});
    chunks = (cells + (ChunkSize - 1)) / ChunkSize;
    refs.assign(static_cast<size_t>(chunks.x) * chunks.y * chunks.z, Open);
    masks.clear();
    freeMasks.clear();
}

void SolidityGrid::SetUniform(Int3 chunk, int kind)
{
    int32_t& ref = SlotOf(chunk);
    if (ref >= 0)
        freeMasks.push_back(ref);
    ref = kind;
}

void SolidityGrid::SetFull(Int3 chunk)
{
    ChunkMask all;
    all.fill(FullRow);
    SetMask(chunk, all);
}

void SolidityGrid::SetMask(Int3 chunk, const ChunkMask& mask)
{
    // Walks and sweeps trust that nothing is solid beyond the grid, so the last chunks are cut to its size.
    const uint16_t insideX = Within(cells.x, chunk.x), insideY = Within(cells.y, chunk.y), insideZ = Within(cells.z, chunk.z);
    const bool whole = (insideX & insideY & insideZ) == FullRow;
    ChunkMask cut;
    const ChunkMask* shape = &mask;
    if (!whole) {
        for (int row = 0; row < static_cast<int>(mask.size()); ++row)
            cut[row] = insideY >> (row & 15) & insideZ >> (row >> 4) & 1 ? mask[row] & insideX : 0;
        shape = &cut;
    }

    uint16_t any = 0, every = FullRow;
    for (const uint16_t row : *shape) {
        any |= row;
        every &= row;
    }
    if (!any || every == FullRow)
        return SetUniform(chunk, any ? Full : Open);

    int32_t& ref = SlotOf(chunk);
    if (ref < 0 && !freeMasks.empty()) {
        ref = freeMasks.back();
        freeMasks.pop_back();
    } else if (ref < 0) {
        ref = static_cast<int32_t>(masks.size());
        masks.emplace_back();
    }
    masks[ref] = *shape;
}

} // namespace Engine
