#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Gameplay {

/// The way out of a level, as a line of points. Always leads on: a waypoint lies a little ahead of whoever flies it.
class EscapeRoute {
public:
    static constexpr float Ahead = 30; ///< metres

    EscapeRoute() = default;
    explicit EscapeRoute(std::vector<Vec3> route) : points(std::move(route)) {}

    bool IsEmpty() const { return points.size() < 2; }
    Vec3 Start() const { return points.front(); }
    Vec3 Target(Vec3 from) const;

private:
    std::vector<Vec3> points;
};

} // namespace Korvane::Gameplay
