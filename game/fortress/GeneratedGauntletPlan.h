#pragma once
#include "game/common/SeededStream.h"
#include "game/fortress/GeneratedGauntletBuilder.h"
#include "game/fortress/WeakWalls.h"

#include <optional>

namespace Korvane::Facility::GeneratedGauntletBuilder {

/// The boxes of a gauntlet. `secret` gets the middle of its hidden room, if there is one.
FacilityBuilder::FacilityLayout LayOut(const Plan& plan, int seed, SeededStream& dice, WeakWalls& weakWalls,
                                       std::optional<Vec3>& secret);

} // namespace Korvane::Facility::GeneratedGauntletBuilder
