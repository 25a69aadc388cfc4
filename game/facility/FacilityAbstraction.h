#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"

/// The enemy's dark monoliths, which grow into the larger rooms the further a campaign goes.
namespace Korvane::Facility::FacilityAbstraction {

void BuildIntrusions(SceneObject& root, const FacilityBuilder::FacilityLayout& layout, int tier, uint32_t seed);

} // namespace Korvane::Facility::FacilityAbstraction
