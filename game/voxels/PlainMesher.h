#pragma once
#include "game/voxels/VoxelMeshJob.h"

#include <vector>

namespace Korvane::Voxels {

/// Meshes a chunk of any size, cell by cell. `BitMesher` does the same for most world chunks, many times faster; what
/// this one yields is the rule that the other must keep to.
class PlainMesher {
public:
    explicit PlainMesher(const VoxelMeshJob& job);

    CellFaces Mesh(bool darkCorners);
    ChunkMask Solid() const;

private:
    struct Face {
        Int3 normal, u, v;
    };
    static const Face Faces[6];
    using Corners = std::array<int, 4>; ///< how open each corner is: 0 wedged in, 3 free

    uint8_t At(Int3 cell) const
    {
        const Int3 c = cell - nearMin;
        return near[c.x + (c.y + static_cast<size_t>(nearSize.y) * c.z) * nearSize.x];
    }
    bool IsSolid(Int3 cell) const { return At(cell) != 0; }
    uint8_t HeatAt(Int3 cell) const { return cold ? 0 : job.heat(cell); }
    int Occlusion(Int3 front, Int3 du, Int3 dv) const;
    Corners CornersOf(Int3 cell, const Face& face, bool glowing) const;

    void MeshEachCell(int direction);
    void MeshGreedily(int direction);
    void AddQuad(Int3 cell, int direction, int width, int height, const std::array<uint32_t, 4>& colors, uint32_t emission,
                 uint32_t surface, const Corners& corners);
    void AddQuad(Int3 cell, int direction, int width, int height, const VoxelMeshJob::Look& look, const Corners& corners);

    const VoxelMeshJob& job;
    const Int3 end;
    std::vector<uint8_t> near; ///< the chunk's cells with a border of one
    Int3 nearMin, nearSize;
    bool cold;
    bool darkCorners = false;
    std::vector<CellVertex> vertices;
};

} // namespace Korvane::Voxels
