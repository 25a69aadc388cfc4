#include "game/facility/FacilityShell.h"

#include "engine/core/SceneObject.h"
#include "game/facility/FacilityFill.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

namespace {

/// Caches the last plan and its cells: a pilot who returns after a death finds the same facility, and carving it is most of the
/// wait.
struct Cast {
    std::vector<FacilityBox> boxes;
    Vec3 origin{0};
    Voxels::VoxelStore cells;

    bool IsOf(const FacilityBuilder::FacilityLayout& layout) const
    {
        return cells.IsCreated() && cells.Dims() == layout.dims && origin == layout.origin && boxes == layout.boxes;
    }
} last;

void Carve(Voxels::VoxelWorld& shell, const FacilityBuilder::FacilityLayout& layout)
{
    using Voxels::VoxelStore;
    if (last.IsOf(layout))
        return shell.Fill(
            [](Voxels::ChunkCells& chunk) { last.cells.CopyPage(chunk.min / VoxelStore::PageSize, chunk.Bytes()); });

    last = {};
    const FacilityFill fill(layout);
    VoxelStore cells = VoxelStore::Paged(layout.dims);
    cells.Reserve(cells.Pages().x * cells.Pages().y * cells.Pages().z);
    shell.Fill([&](Voxels::ChunkCells& chunk) {
        fill.Fill(chunk);
        cells.StorePage(chunk.min / VoxelStore::PageSize, chunk.Bytes());
    });
    cells.Compact();
    last = {layout.boxes, layout.origin, std::move(cells)};
}

} // namespace

Voxels::VoxelWorld& FacilityBuilder::BuildShell(SceneObject& root, const FacilityLayout& layout)
{
    SceneObject& object = SceneObject::Create("Facility (voxel structure)", root);
    object.Pose().SetLocalPosition(layout.origin);
    auto& shell = object.Add<Voxels::VoxelWorld>();
    shell.Init(layout.dims, Voxels::Connectivity::None, true, false, VoxelSize, true);
    Finish(shell);
    Carve(shell, layout);
    return shell;
}

void FacilityBuilder::Finish(Voxels::VoxelWorld& world)
{
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = 1;
    world.Weathering = 0.22f;
    world.BackupPower = FacilityEmergency::Active();
}

} // namespace Korvane::Facility
