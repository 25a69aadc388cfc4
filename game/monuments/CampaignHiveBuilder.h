#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

namespace Korvane::Monuments::CampaignHiveBuilder {

void BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Monuments::CampaignHiveBuilder
