/*
 * Fills the cells of a world chunk by chunk on the workers, and sets up the new world into which a
 * broken-off piece is moved. Both rely on cells being counted from the world's own corner.
 */
#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Voxels {

void VoxelWorld::Fill(const std::function<void(ChunkCells&)>& fill, bool meshNow)
{
    if (!IsInitialized())
        return;
    EnsureCanMutate();
    voxels.Reserve(static_cast<int>(chunks.size()));
    // `fill` runs on several threads at once, each with its own buffer. State that it shares
    // between calls needs its own protection.
    Jobs::ForRange(static_cast<int>(chunks.size()), 16, [&](int first, int end) {
        ChunkCells cells;
        for (int i = first; i < end; ++i) {
            cells.min = chunks[i].min;
            cells.end = glm::min(cells.min + ChunkSize, Dims);
            // The present cells are loaded first, so a `fill` that writes a few of them leaves the
            // rest as they were.
            voxels.CopyPage(cells.min / ChunkSize, cells.Bytes());
            fill(cells);
            voxels.StorePage(cells.min / ChunkSize, cells.Bytes());
        }
    });
    voxels.Compact();
    MarkAllDirty();
    if (meshNow)
        RebuildDirtyNow();
}

VoxelWorld& VoxelWorld::NewPiece(const std::string& name, SceneObject* parent, Int3 min, Int3 max,
                                 Voxels::Connectivity rule) const
{
    SceneObject& object = SceneObject::Create(name, parent);
    object.SetLayer(KorvaneLayers::Fragment);
    object.Pose().SetPose(Pose().PointToWorld(Vec3(min) * voxelSize), Pose().Rotation());
    auto& piece = object.Add<VoxelWorld>();
    // `max` is the last cell inside: from 3 to 5 makes 3 cells.
    piece.Init(max - min + 1, rule, false, true, voxelSize);
    piece.Looks() = Looks();
    piece.AmbientOcclusion = false; // nobody sees it on a tumbling piece
    if (HasRoomGrade())
        piece.SetRoomGrade(glm::clamp(roomMin - min, Int3{0}, piece.Dims), glm::clamp(roomMax - min, Int3{0}, piece.Dims),
                           RoomShade, RoomGlow);
    return piece;
}

} // namespace Korvane::Voxels
