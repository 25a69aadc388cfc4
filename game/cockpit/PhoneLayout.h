#pragma once
#include "game/common/Korvane.h"

#include <algorithm>

/// How the screen of a phone is shared, for the cockpit and the controls on it: buttons along the top, below them the two
/// panels, thumbs in the lower corners, the radar between them. Lengths are in units of the menus' sheet, 1600 × 900.
namespace Korvane::Gameplay::PhoneLayout {

/// All that is read is as large as in a window of so many lines, since the screen is small; and so the panels are larger by that.
inline constexpr float Lines = 360, Growth = 1.55f;
inline constexpr float PanelTop = 100, PanelMargin = 14; ///< from the top, and from the side

/// Pixels per unit.
inline float Scale(Vec2 screen) { return std::min(screen.x / 1600, screen.y / 900); }

/// Pixels that a long screen keeps free on both sides, where its corners are round and a camera may sit.
inline float Aside(Vec2 screen) { return 0.2f * (screen.x - 1600 * Scale(screen)); }

/// Pixels between what the thumbs reach.
inline float BetweenThumbs(Vec2 screen)
{
    constexpr float Thumb = 445;
    return screen.x - 2 * (Aside(screen) + Thumb * Scale(screen));
}

} // namespace Korvane::Gameplay::PhoneLayout
