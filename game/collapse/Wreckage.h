#pragma once
#include "engine/core/Math.h"
#include "engine/core/Random.h"
#include "game/common/Korvane.h"

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

namespace Engine {
class LooseBody;
class SceneObject;
} // namespace Engine
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// Steps of every collapse: it lists cells, cuts them into pieces, makes worlds of those and lets them fall.
namespace Wreckage {

using Cells = std::vector<Int3>;

uint32_t Hash(Int3 cell); ///< scatters what should look like chance, the same everywhere

/// All that is not air, x fastest, then y, then z.
Cells Solid(const Voxels::VoxelWorld& world);
Cells Solid(std::span<const uint8_t> cells, Int3 dims); ///< of a copy, on any thread
Int3 Corner(const Cells& cells);                        ///< their least coordinates: where the grid of a copy begins

/// A new world that holds these cells where they are, and looks as the source does; the source keeps them. It shows and
/// stops things once it is meshed: at once with `rebuildNow`, in the next flush with `markDirty` alone, else when its
/// owner marks it.
Voxels::VoxelWorld& Copy(const Voxels::VoxelWorld& source, const Cells& cells, const std::string& name, SceneObject* parent,
                         bool rebuildNow, bool passable, bool markDirty);

/// Those of a piece's cells that are still there, in the grid of a world whose corner was cut out at `origin`.
Cells Left(const Voxels::VoxelWorld& world, const Cells& cells, Int3 origin);

/// Cuts cells into `count` pieces with jagged seams, of which some may be empty. `jagged` is how far the seams stray, in
/// cells. Up to `cubes` cells go to `spray` instead, and some are lost in the break. Steps and pits of single cells take most
/// of a piece's faces: `inBlocks` it breaks between blocks of 3³ cells and loses none. Touches nothing but its arguments: made
/// for other threads.
std::vector<Cells> Split(const Cells& cells, int count, float jagged, int cubes, Random& random,
                         const std::function<void(Int3)>& spray = {}, bool inBlocks = false);

/// Where parts of one structure are torn from each other, as far as one sees it from outside, part by part. `partOf` has
/// a part's number for each cell of a grid, and below 0 for air.
std::vector<Cells> TornEdges(std::span<const int8_t> partOf, Int3 dims, int parts);

/// A piece of so many voxels falls by itself from now on, hot for a while.
LooseBody& Loosen(Voxels::VoxelWorld& piece, int voxels, float peakHeat, float hotSeconds);

void HideCarried(const Voxels::VoxelWorld& fallen); ///< its lamps and fittings, which would stay in the air

void Dust(Vec3 at, int puffs, float size);
float DustBelow(const Bounds& fallen); ///< clouds that roll out from under it; answers with their size

} // namespace Wreckage
} // namespace Korvane::Gameplay
