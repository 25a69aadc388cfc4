#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}

namespace Korvane::Gameplay {

/// Hurts the drones that an explosion can see, past `source` itself: it kills within one radius, and bites into those within the
/// other, which then search for the pilot.
void HurtDrones(Vec3 point, const SceneObject* source, float killRadius, float damageRadius);

} // namespace Korvane::Gameplay
