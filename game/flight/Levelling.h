#pragma once
#include "engine/core/Math.h"
#include "game/Korvane.h"

#include <optional>

/// How whatever flies freely finds back to an upright horizon.
namespace Korvane::Flight::Levelling {

/// Degrees of roll that are missing to upright; none while the nose points nearly straight up or down, where
/// upright has no meaning.
std::optional<float> RollError(Quat orientation);

/// Rolls toward upright, gently at the end and never faster than `rate` degrees a second. False where there is no
/// upright.
bool Level(Quat& orientation, float rate, float seconds);

} // namespace Korvane::Flight::Levelling
