#pragma once
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Engine {
class CellRenderer;
}

namespace Korvane::Voxels {

/// Gives an object the picture of a model that can't be shot: door leaves, far silhouettes, drones that wait. The model is made,
/// filled and meshed as any world, and goes again; what shares the picture (`CellRenderer::CopyFrom`) costs nothing more.
CellRenderer& BakeCells(SceneObject& object, Int3 dims, float voxelSize, const std::function<void(ChunkCells&)>& fill,
                        const std::function<void(VoxelWorld&)>& setLooks = {});

} // namespace Korvane::Voxels
