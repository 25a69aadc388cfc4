#pragma once
#include "engine/core/SceneObject.h"
#include "game/campaign/SectorGate.h"
#include "game/common/Korvane.h"

/// The landing site of the mother ship, between the sectors of a planet: a crater at dusk with three bunkers in its rim. What
/// stands open, and how many drones still wait, follows the run. The ship is in Dropship.cpp, the bunkers in HubBunkers.cpp.
namespace Korvane::Monuments::CampaignHubBuilder {

using Gameplay::UnlockAllDoorsForTesting; ///< also wakes the test warps
inline int EditorPlanetOverride = 0;      ///< 1 to 3: this planet's look, whatever the run says
inline int EditorDronesLostOverride = -1; ///< 0 or more: so many, whatever the run says

void BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Monuments::CampaignHubBuilder
