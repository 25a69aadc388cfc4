#pragma once
#include "engine/core/Math.h"
#include "game/voxels/VoxelWorld.h"

#include <string_view>

namespace Korvane::Sandbox {

/// A plain hangar for levels that have no builder of their own: enough to enter the level and fly in it.
struct BareRoom {
    Ref<Voxels::VoxelWorld> world;
    Bounds space; ///< the air in it
    int lights = 0;

    /// Round the point where the craft starts, looking along +z. Logs what it stands in for.
    static BareRoom Build(SceneObject& root, std::string_view level, Vec3 start);
};

} // namespace Korvane::Sandbox
