#pragma once
#include "game/facility/FacilityLayout.h"

namespace Korvane::Facility::SandboxFacilityPlan {

/// What bars one of the corridors, in its middle.
struct Slab {
    int corridor; ///< its number
    float thickness;
};
inline constexpr Slab Bulkhead{1, 2}, Grate{3, 1.5f};

/// A hidden way that skips rooms: straight through the rock between two spaces that happen to face each other, if any do.
void AddShortcut(FacilityBuilder::FacilityLayout& layout);

} // namespace Korvane::Facility::SandboxFacilityPlan
