#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"

/// Builds the facilities that were laid out by hand, one for each sector of a planet.
namespace Korvane::Facility::HandMadeFacilityBuilder {

/// `tier`: 1 to 9.
FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed, int tier);

} // namespace Korvane::Facility::HandMadeFacilityBuilder
