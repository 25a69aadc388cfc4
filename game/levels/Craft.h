#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

namespace Korvane::Levels {

/// The player's craft as every level scene holds it: hull, cockpit, weapons and instruments.
SceneObject& PlaceCraft(Vec3 position, Quat rotation, bool openSky);
/// For developers, in place of the craft: a camera that flies freely and at which nobody shoots.
SceneObject& PlaceFreeCamera(Vec3 position, Quat rotation, bool openSky);

} // namespace Korvane::Levels
