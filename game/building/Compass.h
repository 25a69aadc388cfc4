#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// Directions of plans: degrees, from +z toward +x and up. Worked out in double precision, since mathematics libraries differ in
/// the last bit of a float, and a plan must not.
namespace Korvane::Building {

Vec3 Dir(float yaw, float pitch = 0);
float Heading(Vec3 way);       ///< −180 to 180
float HalfTurn(float degrees); ///< the same angle between −180 and 180

} // namespace Korvane::Building
