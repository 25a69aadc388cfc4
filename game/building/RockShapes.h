#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// Distances to the shapes that are cut out of rock: metres, below 0 inside.
namespace Korvane::Building {

inline float BoxSdf(Vec3 fromMiddle, Vec3 half)
{
    const Vec3 out = glm::abs(fromMiddle) - half;
    return glm::length(glm::max(out, Vec3{0})) + std::min(std::max({out.x, out.y, out.z}), 0.0f);
}

/// A tunnel from `a` to `b`, `ys` times as high as it is wide.
struct TunnelShape {
    Vec3 a{0}, b{0};
    float ra = 0, rb = 0; ///< radius at each end
    float ys = 1;

    struct Hit {
        float distance;
        float radius, along; ///< of and to its nearest point
    };
    Hit From(Vec3 p) const
    {
        const Vec3 scale{1, ys < 0.2f ? 5 : 1 / ys, 1}, at = p * scale, start = a * scale, end = b * scale;
        const float t = NearestAlong(at, start, end), radius = ra + (rb - ra) * t;
        return {glm::length(at - start - (end - start) * t) - radius, radius, glm::length(end - start) * t};
    }
    /// The same with flat ends and one radius, `ra`; not stretched.
    bool InCylinder(Vec3 p) const
    {
        const float length = std::max(glm::length(b - a), 1e-4f);
        const Vec3 axis = (b - a) / length, from = p - a;
        const float along = glm::dot(from, axis);
        const float radial = glm::length(from - axis * along) - ra, axial = std::abs(along - length / 2) - length / 2;
        return std::max(radial, axial) < 0;
    }
    Bounds Around(float margin) const
    {
        const float radius = std::max(ra, rb);
        const Vec3 reach = Vec3{radius, radius * std::max(ys, 1.0f), radius} + margin;
        return {glm::min(a, b) - reach, glm::max(a, b) + reach};
    }
};

} // namespace Korvane::Building
