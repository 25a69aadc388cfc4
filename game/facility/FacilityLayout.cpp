#include "game/facility/FacilityLayout.h"

namespace Korvane::Facility::FacilityBuilder {

const char* NameOf(RoomType type)
{
    constexpr const char* Names[] = {"Entrance",  "FuelStorage", "ContainmentLab", "HvacShaft", "EngineRoom", "Reactor",
                                     "GiantHall", "Lab",         "ControlRoom",    "Cryo",      "Cargo"};
    return Names[static_cast<int>(type)];
}

bool Overlaps(const FacilityBox& a, const FacilityBox& b, float margin)
{
    return glm::all(glm::lessThan(a.min - margin, b.max)) && glm::all(glm::lessThan(b.min, a.max + margin));
}

Vec3 FacilityLayout::AddSlab(const FacilityBox& corridor, Vec3 at, float thickness, BoxKind kind)
{
    FacilityBox slab = corridor;
    slab.kind = kind;
    slab.min[slab.axis] = at[slab.axis] - thickness / 2;
    slab.max[slab.axis] = at[slab.axis] + thickness / 2;
    boxes.push_back(slab);
    const bool bulkhead = kind == BoxKind::Bulkhead;
    (bulkhead ? hasBulkhead : hasGrate) = true;
    (bulkhead ? bulkheadCenter : grateCenter) = slab.Center();
    Vec3& axis = bulkhead ? bulkheadAxis : grateAxis;
    axis = Zero;
    axis[slab.axis] = 1;
    return slab.Center();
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
