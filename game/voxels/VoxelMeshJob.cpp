/*
 * Meshes one chunk with `BitMesher` where that serves the job, else with `PlainMesher`, and leaves
 * `faces` null when no vertices result.
 */
#include "game/voxels/VoxelMeshJob.h"

#include "game/voxels/BitMesher.h"
#include "game/voxels/PlainMesher.h"

namespace Korvane::Voxels {

VoxelMeshJob::Result VoxelMeshJob::Execute() const
{
    const auto with = [&](auto mesher) {
        Result result;
        // A chunk of another size keeps the empty mask.
        if (chunkSize == SolidityGrid::ChunkSize)
            result.solid = mesher.Solid();
        if (CellChunk chunk = mesher.Mesh(); !chunk.vertices.empty())
            result.faces = std::make_shared<CellChunk>(std::move(chunk));
        return result;
    };
    return BitMesher::Serves(*this) ? with(BitMesher(*this)) : with(PlainMesher(*this));
}

} // namespace Korvane::Voxels
