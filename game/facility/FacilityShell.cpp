#include "game/facility/FacilityShell.h"

#include "engine/core/SceneObject.h"
#include "game/facility/FacilityFill.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

Voxels::VoxelWorld& FacilityBuilder::BuildShell(SceneObject& root, const FacilityLayout& layout)
{
    SceneObject& object = SceneObject::Create("Facility (voxel structure)", root);
    object.Pose().SetLocalPosition(layout.origin);
    auto& shell = object.Add<Voxels::VoxelWorld>();
    shell.Init(layout.dims, Voxels::Connectivity::None, true, false, VoxelSize, true);
    Finish(shell);
    const FacilityFill fill(layout);
    shell.Fill([&](Voxels::ChunkCells& chunk) { fill.Fill(chunk); });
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
