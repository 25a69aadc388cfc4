#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Facility {

/// Raise it with the place and the power (0..1) of a blast: it shakes the current of the lamps around it.
inline Event<Vec3, float> PowerShock;

} // namespace Korvane::Facility
