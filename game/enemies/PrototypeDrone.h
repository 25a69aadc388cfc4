#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// The first drone ever built: a plain body that hovers and has no brain. A target to practise on, and what stands in for
/// an enemy whose model is missing. `center` is that of its floor.
Voxels::VoxelWorld& BuildPrototypeDrone(SceneObject* root, Vec3 center);

} // namespace Korvane::Gameplay
