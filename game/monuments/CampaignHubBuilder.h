#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

namespace Korvane::Monuments::CampaignHubBuilder {

inline bool UnlockAllDoorsForTesting = false; ///< also wakes the test warps

void BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Monuments::CampaignHubBuilder
