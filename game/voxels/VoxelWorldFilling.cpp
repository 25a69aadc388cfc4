#include "engine/jobs/Jobs.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

void VoxelWorld::Fill(const std::function<void(ChunkCells&)>& fill)
{
    if (!IsInitialized())
        return;
    EnsureCanMutate();
    voxels.Reserve(static_cast<int>(chunks.size()));
    Jobs::ForRange(static_cast<int>(chunks.size()), 16, [&](int first, int end) {
        ChunkCells cells;
        for (int i = first; i < end; ++i) {
            cells.min = chunks[i].min;
            cells.end = glm::min(cells.min + ChunkSize, Dims);
            voxels.CopyPage(cells.min / ChunkSize, cells.Bytes());
            fill(cells);
            voxels.StorePage(cells.min / ChunkSize, cells.Bytes());
        }
    });
    voxels.Compact();
    MarkAllDirty();
    RebuildDirtyNow();
}

} // namespace Korvane::Voxels
