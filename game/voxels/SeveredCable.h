#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {

/// The conduit cells that one hit removed: where its current leaps out.
class SeveredCable {
public:
    static constexpr float OneGap = 1.6f; ///< ends closer than this share one discharge

    void Cut(Vec3 cellCentre);
    bool IsCut() const { return cells > 0; }
    Vec3 EndA() const { return IsOneGap() ? first : endA; }
    Vec3 EndB() const { return IsOneGap() ? first : endB; }

private:
    bool IsOneGap() const { return glm::distance(endA, endB) < OneGap; }

    int cells = 0;
    Vec3 first{0}, endA{0}, endB{0};
    float lowest = 0, highest = 0;
};

} // namespace Korvane::Voxels
