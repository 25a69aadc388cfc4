#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The start and pause menu of a campaign level. It never opens yet.
class WelcomeScreen : public Component {
public:
    bool showOnStart = false;
};

} // namespace Korvane::Gameplay
