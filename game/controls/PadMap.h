#pragma once
#include "game/controls/PadState.h"

/// From sticks and buttons to the axes of flight.
namespace Korvane::Controls::PadMap {

Vec3 Thrust(const PadState& pad); ///< right, up, forward; −1..1 each
float Roll(const PadState& pad);  ///< positive rolls left
/// Degrees a second, yaw and pitch. Only the stick's travel is curved; its direction stays.
Vec2 AimRate(Vec2 look);

} // namespace Korvane::Controls::PadMap
