#pragma once
#include "game/common/LevelOrder.h"
#include "game/fortress/FacilityBuilder.h"

namespace Korvane::Facility::CampaignFacilityBuilder {

inline constexpr Vec3 SpawnPosition{0, 3.5f, -3}; ///< where a pilot enters

inline bool Shuffled = true; ///< every facility is generated; else the fixed campaign has the hand-made ones

int LevelSeed(const LevelOrder& order); ///< of the level that a scene's seed gives on that planet

constexpr int SectorOf(int tier) { return (tier - 1) % 3 + 1; }
constexpr int PlanetOf(int tier) { return (tier - 1) / 3 + 1; }

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, const LevelOrder& order);

} // namespace Korvane::Facility::CampaignFacilityBuilder
