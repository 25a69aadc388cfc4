#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}

namespace Korvane::Gameplay {

/// What an explosion does to drones it can see, past `source` itself: it kills within one radius, and bites into those within
/// the other, which then look for whoever did it.
void HurtDrones(Vec3 point, const SceneObject* source, float killRadius, float damageRadius);

} // namespace Korvane::Gameplay
