#pragma once
#include "engine/core/Math.h"

#include <array>
#include <cstdint>
#include <vector>

namespace Engine {

/// Which cells of a 16³ chunk are solid: one row of 16 bits (x) for each y + 16 z.
using ChunkMask = std::array<uint16_t, 256>;

/// Which cells of a grid are solid. A uniform chunk is one number, a mixed one a mask. Colliders, visibility and light read it;
/// the owner of the cells updates it chunk by chunk.
class SolidityGrid {
public:
    static constexpr int ChunkSize = 16;
    static constexpr int Open = -1, Full = -2; ///< what `ChunkAt` answers for uniform chunks

    void Resize(Int3 cells);
    Int3 Cells() const { return cells; }
    Int3 Chunks() const { return chunks; }
    size_t Bytes() const { return refs.capacity() * sizeof(int32_t) + masks.capacity() * sizeof(ChunkMask); }

    void SetOpen(Int3 chunk) { SetUniform(chunk, Open); }
    void SetFull(Int3 chunk);
    /// Stores uniform masks as such. Cells beyond the grid are left out.
    void SetMask(Int3 chunk, const ChunkMask& mask);

    /// `Open`, `Full` or the number of a mask. Outside the grid all is open.
    int ChunkAt(int x, int y, int z) const
    {
        if (static_cast<unsigned>(x) >= static_cast<unsigned>(chunks.x) ||
            static_cast<unsigned>(y) >= static_cast<unsigned>(chunks.y) ||
            static_cast<unsigned>(z) >= static_cast<unsigned>(chunks.z))
            return Open;
        return refs[x + static_cast<size_t>(chunks.x) * (y + static_cast<size_t>(chunks.y) * z)];
    }
    const ChunkMask& Mask(int number) const { return masks[number]; }
    bool IsSolid(int x, int y, int z) const
    {
        const int chunk = ChunkAt(x >> 4, y >> 4, z >> 4);
        return chunk < 0 ? chunk == Full : masks[chunk][(y & 15) | (z & 15) << 4] >> (x & 15) & 1;
    }
    bool IsSolid(Int3 cell) const { return IsSolid(cell.x, cell.y, cell.z); }
    /// The 16 cells along x of the chunk in column `chunkX`, at this y and z; a bit each.
    uint16_t Row(int chunkX, int y, int z) const
    {
        const int chunk = ChunkAt(chunkX, y >> 4, z >> 4);
        return chunk < 0 ? (chunk == Full ? 0xFFFF : 0) : masks[chunk][(y & 15) | (z & 15) << 4];
    }

private:
    void SetUniform(Int3 chunk, int kind);
    int32_t& SlotOf(Int3 chunk)
    {
        return refs[chunk.x + static_cast<size_t>(chunks.x) * (chunk.y + static_cast<size_t>(chunks.y) * chunk.z)];
    }

    Int3 cells{0}, chunks{0};
    std::vector<int32_t> refs;
    std::vector<ChunkMask> masks;
    std::vector<int32_t> freeMasks;
};

} // namespace Engine
