#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/LevelOrder.h"

/// The hive below the fusion vault: ribbed tunnels that wind down to the chamber of its mother. What is where stands in
/// HivePlan.cpp.
namespace Korvane::Monuments::CampaignHiveBuilder {

inline constexpr Vec3 SpawnPosition{0, 46, -2};

void BuildAll(SceneObject& root, const LevelOrder& order);

} // namespace Korvane::Monuments::CampaignHiveBuilder
