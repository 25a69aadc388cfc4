#pragma once
#include "engine/core/SceneObject.h"
#include "game/Korvane.h"

namespace Korvane::Levels {

/// The player's craft as every level scene holds it: hull, cockpit, weapons and instruments.
SceneObject& PlaceCraft(Vec3 position, Quat rotation, bool openSky);

} // namespace Korvane::Levels
