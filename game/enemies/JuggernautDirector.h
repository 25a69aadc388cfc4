#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// Sends the juggernaut after a pilot who lingers. Stands on the level root and runs by itself.
class JuggernautDirector : public Component {};

} // namespace Korvane::Gameplay
