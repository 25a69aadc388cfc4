#pragma once
#include "game/common/Korvane.h"

#include <cstdint>
#include <vector>

namespace Korvane::Voxels {

class VoxelWorld;

/// Makes the inside of thick structures unbreakable, so that only a shell of `shellDepth` cells can be carved. Builders
/// call it once, after filling a world.
namespace HollowCoreUtility {

/// A byte for each cell: 1 where all cells up to `shellDepth` away, corners included, are solid. `count` is how many of
/// those aren't bedrock yet. False for a world that is too thin to have an inside.
bool TryPrepareMask(VoxelWorld& world, int shellDepth, std::vector<uint8_t>& mask, int& count);
/// Turns the inside into bedrock; answers with the number of cells changed.
int StampHollowCore(VoxelWorld& world, int shellDepth, bool markDirty);
/// Seals the inside and keeps its materials.
int SealHollowCore(VoxelWorld& world, int shellDepth);

} // namespace HollowCoreUtility
} // namespace Korvane::Voxels
