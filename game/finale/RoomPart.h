#pragma once
#include "game/common/Korvane.h"

#include <string_view>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// What of a vault may come down when the heap bursts: bridges whole, pieces of ceilings and of walls. Builders tell by the
/// names of their worlds which is which.
enum class RoomPart { Whole, Ceiling, Wall };

bool IsPart(std::string_view name, RoomPart part);
bool IsRoom(std::string_view name); ///< any of them, and no spawner
/// Still stands and is worth breaking.
bool IsUsable(const Voxels::VoxelWorld* world, RoomPart part);

} // namespace Korvane::Gameplay
