#pragma once
#include "game/fortress/FacilityBuilder.h"

namespace Korvane::Facility::CampaignGauntletBuilder {

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Facility::CampaignGauntletBuilder
