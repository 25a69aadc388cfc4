#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"

/// Builds a generated facility: shell, locks, furniture, enemies, gates and mission.
namespace Korvane::Facility::GeneratedFacilityBuilder {

int LevelSeed(int planetSeed, int bootSeed);

/// `sector`: 1 to 3. `campaignPlanet`: 1 to 3, or 0 on a generated planet.
FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed, int sector, int campaignPlanet);

} // namespace Korvane::Facility::GeneratedFacilityBuilder
