#pragma once
#include "game/common/LevelOrder.h"
#include "game/fortress/FacilityBuilder.h"

/// The breach gauntlet: a run of crushers, beams and nests between the server cathedral and the fusion core.
namespace Korvane::Facility::CampaignGauntletBuilder {

inline constexpr Vec3 SpawnPosition{0, 3.5f, -0.5f}; ///< where a pilot arrives

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, const LevelOrder& order);
/// The one that is the same in every run but grows with the sector; built where levels aren't shuffled. `tier`: 1 to 9.
FacilityBuilder::FacilityLayout BuildHandMade(SceneObject& root, int seed, int tier);

} // namespace Korvane::Facility::CampaignGauntletBuilder
