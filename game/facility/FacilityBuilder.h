#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Facility {

/// The sandbox facility, and the plan that all facility-like levels share.
namespace FacilityBuilder {

struct FacilityLayout {
    Int3 dims{0};
    int64_t VoxelCount = 0;
    int attempts = 0;
    float pathLength = 0;
    std::vector<Bounds> rooms;
    std::vector<Vec3> drones;
    int guards = 0, pillars = 0, catwalks = 0, lights = 0, beacons = 0;
    bool hasBulkhead = false, hasGrate = false, hasShortcut = false;
};

FacilityLayout BuildAll(SceneObject& root, int seed);

} // namespace FacilityBuilder
} // namespace Korvane::Facility
