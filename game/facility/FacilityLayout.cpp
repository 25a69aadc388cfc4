#include "game/facility/FacilityLayout.h"

namespace Korvane::Facility::FacilityBuilder {

bool Overlaps(const FacilityBox& a, const FacilityBox& b, float margin)
{
    return glm::all(glm::lessThan(a.min - margin, b.max)) && glm::all(glm::lessThan(b.min, a.max + margin));
}

void FacilityLayout::Measure()
{
    constexpr float Margin = 2.5f;
    Vec3 min{INFINITY}, max{-INFINITY};
    for (const FacilityBox& box : boxes) {
        min = glm::min(min, glm::min(box.min, box.max)); // a pipe's ends come in either order
        max = glm::max(max, glm::max(box.min, box.max));
    }
    if (boxes.empty())
        min = max = Zero;
    origin = glm::floor((min - Margin) / VoxelSize) * VoxelSize;
    dims = Int3(glm::ceil((max + Margin - origin) / VoxelSize));
}

} // namespace Korvane::Facility::FacilityBuilder
