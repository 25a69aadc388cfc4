#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {

/// The conduit cells that one hit removed: where its current leaps out.
class SeveredCable {
public:
    void Cut(Vec3 cellCentre);
    /// Arcs at both ends, or a single one where they lie close together.
    void Discharge(Vec3 craterCentre) const;

private:
    int cells = 0;
    Vec3 first{0}, endA{0}, endB{0};
    float lowest = 0, highest = 0;
};

} // namespace Korvane::Voxels
