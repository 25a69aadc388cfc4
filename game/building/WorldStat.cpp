#include "game/building/WorldStat.h"

#include "game/voxels/VoxelWorld.h"

namespace Korvane::Monuments {

WorldStat WorldStat::Of(const Voxels::VoxelWorld& world, std::string name, int64_t ms, bool aligned, bool countFaces)
{
    WorldStat stat{.name = std::move(name), .voxelSize = world.VoxelSize(), .dims = world.Dims, .ms = ms, .alignedGrid = aligned};
    stat.voxels = int64_t{stat.dims.x} * stat.dims.y * stat.dims.z;
    stat.triangles = static_cast<int>(world.TriangleCount());
    if (countFaces)
        world.CountFaces(stat.faces, stat.glowFaces);
    return stat;
}

} // namespace Korvane::Monuments
