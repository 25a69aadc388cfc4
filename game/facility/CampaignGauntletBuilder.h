#pragma once
#include "game/facility/FacilityBuilder.h"

namespace Korvane::Facility::CampaignGauntletBuilder {

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Facility::CampaignGauntletBuilder
