#include "game/finale/RoomPart.h"

#include "engine/core/SceneObject.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

bool IsPart(std::string_view name, RoomPart part)
{
    const auto has = [&](std::string_view word) { return name.find(word) != name.npos; };
    switch (part) {
    case RoomPart::Whole: return has("Girder") || has("Gondola");
    case RoomPart::Ceiling: return has("Ceiling");
    default:
        return name.starts_with("Shell Panel") || name.starts_with("Basilica Outer Panel") || name.starts_with("Rotunda Panel") ||
               has("Colonnade");
    }
}

bool IsRoom(std::string_view name)
{
    return name.find("Spawner") == name.npos &&
           (IsPart(name, RoomPart::Whole) || IsPart(name, RoomPart::Ceiling) || IsPart(name, RoomPart::Wall));
}

bool IsUsable(const Voxels::VoxelWorld* world, RoomPart part)
{
    constexpr int TooSmall = 50; // cells
    return world && world->IsInitialized() && !world->IsRetired() && world->Object().IsSwitchedOn() &&
           world->SolidCount > TooSmall && IsPart(world->Object().Name(), part);
}

} // namespace Korvane::Gameplay
