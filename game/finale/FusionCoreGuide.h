#pragma once
#include "game/campaign/Guide.h"

namespace Korvane::Gameplay {

/// Fetch a key, set it, cut the clamp that it opened: four times, in any order.
extern const Guide FusionCoreGuide;

} // namespace Korvane::Gameplay
