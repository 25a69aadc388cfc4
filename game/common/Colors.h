#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// Colours that several rooms share, by meaning.
namespace Korvane::Colors {

inline constexpr Color Safe{0.25f, 1, 0.45f, 1};   ///< a way out that is open, a life that was saved
inline constexpr Color Task{1, 0.82f, 0.45f, 1};   ///< a mission's objective
inline constexpr Color Danger{1, 0.22f, 0.12f, 1}; ///< enemies, and a countdown that runs out

} // namespace Korvane::Colors
