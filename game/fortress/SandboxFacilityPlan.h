#pragma once
#include "game/facility/FacilityLayout.h"

/// Plans the small facility that stands alone: six rooms in a row, from the entrance to the server core.
namespace Korvane::Facility::SandboxFacilityPlan {

/// Seeds of a level's later steps follow from its own.
constexpr uint32_t SeedFor(int seed, uint32_t step) { return ((static_cast<uint32_t>(seed) * 7919u) | 1u) + step; }
inline constexpr uint32_t FurnitureStep = 8064140, CathedralStep = 9530346;

FacilityBuilder::FacilityLayout Generate(int seed);

} // namespace Korvane::Facility::SandboxFacilityPlan
