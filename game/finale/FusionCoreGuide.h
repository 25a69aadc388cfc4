#pragma once
#include "game/campaign/Guide.h"

namespace Korvane::Gameplay {

/// Fetch a key, set it, cut the clamp that it opened: four times, in any order.
extern const Guide FusionCoreGuide;
/// Outside a campaign, the clamps of a vault want no keys.
extern const Guide VaultGuide;

} // namespace Korvane::Gameplay
