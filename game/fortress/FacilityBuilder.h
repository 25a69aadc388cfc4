#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"

namespace Korvane::Facility::FacilityBuilder {

inline constexpr Vec3 SpawnPosition{0, 0, -1.5f}, PortalPosition{0, 0, -6};

/// The sandbox facility: small, and stands alone.
FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Facility::FacilityBuilder
