#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <utility>
#include <vector>

namespace Korvane::Gameplay {

/// The way out of a level, as a line of points.
class EscapeRoute {
public:
    EscapeRoute() = default;
    explicit EscapeRoute(std::vector<Vec3> route);

    bool IsEmpty() const { return points.size() < 2; }
    Vec3 Start() const { return points.front(); }
    /// The farthest point of it to which one can fly straight. Who sees none is led to where it passes nearest.
    Vec3 Target(Vec3 from) const;

private:
    std::pair<float, float> Nearest(Vec3 from) const; ///< how far along that is, and how far away
    Vec3 At(float along) const;

    std::vector<Vec3> points;
    float length = 0;
};

} // namespace Korvane::Gameplay
