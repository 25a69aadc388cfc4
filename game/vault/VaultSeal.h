#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

#include <vector>

/// A level of loose pieces hangs in the void. The seal finds the side of each piece that faces it and makes that unbreakable,
/// while the side toward the air in which pilots fly stays as it is.
namespace Korvane::Monuments::VaultSeal {

struct Result {
    bool leaked = false; ///< the walls have a hole: nothing was sealed
    int sealedVoxels = 0;
};

/// `seeds`: points of the air inside.
Result Apply(SceneObject& root, const std::vector<Vec3>& seeds);

} // namespace Korvane::Monuments::VaultSeal
