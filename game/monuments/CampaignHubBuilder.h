#pragma once
#include "engine/core/SceneObject.h"
#include "game/campaign/SectorGate.h"
#include "game/common/LevelOrder.h"

/// The landing site of the mother ship, between the sectors of a planet: a crater at dusk with three bunkers in its rim. What
/// stands open, and how many drones still wait, follows the run. The ship is in Dropship.cpp, the bunkers in HubBunkers.cpp.
namespace Korvane::Monuments::CampaignHubBuilder {

using Gameplay::UnlockAllDoorsForTesting; ///< also wakes the test warps

void BuildAll(SceneObject& root, const LevelOrder& order);

} // namespace Korvane::Monuments::CampaignHubBuilder
