#pragma once
#include "game/fortress/FacilityBuilder.h"

namespace Korvane::Facility::CampaignFacilityBuilder {

inline constexpr Vec3 SpawnPosition{0, 3.5f, -3}; ///< where a pilot enters

// For those who build levels; the game leaves them alone.
inline int EditorSectorOverride = 0; ///< 1 or more: this sector, whatever the run says
inline int EditorGeneratedSeed = 0;  ///< not 0: this planet
inline bool Shuffled = true;         ///< every facility is generated; else the hand-made ones are built

int GeneratedPlanet();   ///< the seed of the uncharted planet that is played; 0 on the fixed campaign
int LevelSeed(int seed); ///< of the level that a scene's seed gives on the planet that is played

int Tier(); ///< 1 to 9: how far the campaign has come, counted in sectors
constexpr int SectorOf(int tier) { return (tier - 1) % 3 + 1; }
constexpr int PlanetOf(int tier) { return (tier - 1) / 3 + 1; }

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Facility::CampaignFacilityBuilder
