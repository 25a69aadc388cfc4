#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The navigation radar on the cockpit camera.
class NavRadar : public Component {};

} // namespace Korvane::Gameplay
