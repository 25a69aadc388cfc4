#include "game/voxels/BakedCells.h"

#include "engine/core/SceneObject.h"
#include "engine/render/CellRenderer.h"

namespace Korvane::Voxels {

CellRenderer& BakeCells(SceneObject& object, Int3 dims, float voxelSize, const std::function<void(ChunkCells&)>& fill,
                        const std::function<void(VoxelWorld&)>& setLooks)
{
    SceneObject& workshop = SceneObject::Create("Model");
    auto& model = workshop.Add<VoxelWorld>();
    model.Init(dims, Connectivity::None, false, false, voxelSize);
    model.SetPassable(true);
    model.ExcludeFromLightBake = model.AmbientOcclusion = model.GreedyMeshing = true;
    if (setLooks)
        setLooks(model);
    model.Fill(fill);

    auto& picture = object.Add<CellRenderer>();
    picture.CopyFrom(*model.Picture());
    workshop.DestroyNow();
    return picture;
}

} // namespace Korvane::Voxels
