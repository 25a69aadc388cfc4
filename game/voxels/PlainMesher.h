#pragma once
#include "game/voxels/FaceWriter.h"

namespace Korvane::Voxels {

/// Meshes a chunk of any size, cell by cell. `BitMesher` does the same for world chunks, many times faster; what this one
/// yields is the rule that the other must keep to.
class PlainMesher {
public:
    explicit PlainMesher(const VoxelMeshJob& job);

    CellChunk Mesh();
    ChunkMask Solid() const;

private:
    uint8_t At(Int3 cell) const
    {
        const Int3 c = cell - nearMin;
        return near[c.x + (c.y + static_cast<size_t>(nearSize.y) * c.z) * nearSize.x];
    }
    bool IsSolid(Int3 cell) const { return At(cell) != 0 || (job.hidden && job.hidden->Holds(cell)); }
    uint8_t HeatAt(Int3 cell) const { return cold ? 0 : job.heat(cell); }
    void MeshSlice(FaceWriter& to, int direction, int layer);
    void Merge(FaceWriter& to, CellChunk::Kind kind, int direction, int layer);
    /// A rectangle that becomes one face; `shown` of its cells are seen.
    struct Patch {
        int across, up, shown;
    };
    Patch Grow(const std::vector<bool>& faces, const std::vector<bool>& ground, Int2 size, Int2 from) const;
    uint8_t Corners(Int3 cell, int direction) const;

    const VoxelMeshJob& job;
    const Int3 end;
    std::vector<uint8_t> near; ///< the chunk's cells with a border of one
    Int3 nearMin, nearSize;
    bool cold;
    std::array<std::vector<bool>, CellChunk::Kinds> masks; ///< of a slice: its faces by kind
};

} // namespace Korvane::Voxels
