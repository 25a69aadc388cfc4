#pragma once
#include "game/fortress/FacilityBuilder.h"

namespace Korvane::Facility::CampaignFacilityBuilder {

inline constexpr Vec3 SpawnPosition{0, 3.5f, -3}; ///< where a pilot enters

// For those who build levels; the game leaves them alone.
inline int EditorSectorOverride = 0; ///< 1 or more: this sector, whatever the run says
inline int EditorGeneratedSeed = 0;  ///< not 0: this planet
inline bool Shuffled = true;         ///< every facility is generated; else the hand-made ones are built

int GeneratedPlanet(); ///< the seed of the uncharted planet that is played; 0 on the fixed campaign

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Facility::CampaignFacilityBuilder
