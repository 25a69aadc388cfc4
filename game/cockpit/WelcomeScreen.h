#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The start and pause menu of a campaign level. It never opens yet.
class WelcomeScreen : public Component {
public:
    bool showOnStart = false;

    /// While it is, the game stands still and nobody else reads input.
    static bool IsOpen() { return false; }
    /// The Escape key belongs to the menu.
    static bool TakesEscape() { return false; }
};

} // namespace Korvane::Gameplay
