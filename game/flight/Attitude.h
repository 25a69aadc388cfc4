#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <optional>

/// Turns a free-flying body about its own axes, and levels it to an upright horizon.
namespace Korvane::Flight::Attitude {

/// Yaw, then pitch, then roll, each about the craft's own axis as it then stands; degrees.
Quat Turn(float pitch, float yaw, float roll);
inline Quat Turn(Vec3 pitchYawRoll) { return Turn(pitchYawRoll.x, pitchYawRoll.y, pitchYawRoll.z); }
/// By a look to the right and up, in degrees.
inline Quat Look(Vec2 rightAndUp) { return Turn(-rightAndUp.y, rightAndUp.x, 0); }

/// Degrees of roll that are missing to upright; none while the nose points nearly straight up or down, where
/// upright has no meaning.
std::optional<float> RollError(Quat orientation);

/// Rolls toward upright, gently at the end and never faster than `rate` degrees a second. False where there is no
/// upright.
bool Level(Quat& orientation, float rate, float seconds);

} // namespace Korvane::Flight::Attitude
