#pragma once
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Engine {
class PointLight;
}

/// Tools for every builder of levels. A body or a terrain is made empty; set its looks, then `Fill` it: from there on it can
/// be seen, hit and flown against.
///
///     VoxelWorld& rock = NewTerrain(root, "Rock", corner, size);
///     rock.Fill([&](ChunkCells& chunk) { chunk.Each(RockAt); });
namespace Korvane::Building {

inline constexpr float VoxelSize = 0.25f; ///< metres, of all that is meant to be seen from near

/// Something that stands in the level, with the middle of its floor on a point. What is cut off from its lowest cells (or
/// from whatever else `mode` names) falls.
Voxels::VoxelWorld& NewBody(SceneObject& root, const std::string& name, Vec3 baseCenter, Int3 size, Voxels::Connectivity mode,
                            float voxelSize = VoxelSize);

/// What a level is hollowed out of: solid beyond its edges, too. `corner` is the place of its first cell.
Voxels::VoxelWorld& NewTerrain(SceneObject& root, const std::string& name, Vec3 corner, Int3 size, float voxelSize = VoxelSize);

PointLight& AddLight(SceneObject& root, const std::string& name, Vec3 pos, Color color, float intensity, float range,
                     bool shadows = false);

} // namespace Korvane::Building
