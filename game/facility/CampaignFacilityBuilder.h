#pragma once
#include "game/facility/FacilityBuilder.h"

namespace Korvane::Facility::CampaignFacilityBuilder {

inline int EditorSectorOverride = 0; ///< 1 or more: the sector whose light is used, whatever the run says

FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Facility::CampaignFacilityBuilder
