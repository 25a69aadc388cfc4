#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {

/// Cells of a grid from `min` to `max`, both included.
struct CellBox {
    Int3 min{0}, max{-1};

    /// The cells around two corners that lie within a grid. The corners may lie anywhere: they are brought into range
    /// before they become whole numbers.
    static CellBox Around(Vec3 from, Vec3 to, Int3 dims)
    {
        const Vec3 end(dims);
        return {Int3(glm::clamp(glm::floor(from), Vec3{0}, end)), Int3(glm::clamp(glm::ceil(to), Vec3{-1}, end - 1.0f))};
    }
    bool IsEmpty() const { return glm::any(glm::greaterThan(min, max)); }

    /// Visits the cells, x fastest and z slowest.
    template <class Visit> void Each(Visit&& visit) const
    {
        Each([](int, int, int) { return false; }, visit);
    }
    /// The same, but `skips(x, y, z)` is asked at the start of each row of a chunk and may pass over the rest of that row.
    template <class Skips, class Visit> void Each(Skips&& skips, Visit&& visit) const
    {
        for (int z = min.z; z <= max.z; ++z)
            for (int y = min.y; y <= max.y; ++y)
                for (int x = min.x; x <= max.x; ++x) {
                    if ((x == min.x || (x & 15) == 0) && skips(x, y, z))
                        x |= 15;
                    else
                        visit(Int3{x, y, z});
                }
    }
};

} // namespace Korvane::Voxels
