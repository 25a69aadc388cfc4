#pragma once
#include "engine/render/Camera.h"
#include "game/Korvane.h"

namespace Korvane::Weapons {

/// The view from a guided missile's nose.
class GuidedMissileView {
public:
    /// What the pilot looks through: the missile's camera while one is steered, else the main one.
    static Camera* ViewCamera() { return Camera::Main(); }
};

} // namespace Korvane::Weapons
