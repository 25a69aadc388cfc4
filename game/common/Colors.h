#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// Colour means something: these are the ones that several rooms must agree on.
namespace Korvane::Colors {

inline constexpr Color Safe{0.25f, 1, 0.45f, 1};   ///< a way out that is open, a life that was saved
inline constexpr Color Task{1, 0.82f, 0.45f, 1};   ///< a mission's objective
inline constexpr Color Danger{1, 0.22f, 0.12f, 1}; ///< who kills, and what runs out

} // namespace Korvane::Colors
