#pragma once
#include "game/common/Way.h"

#include <optional>
#include <utility>

namespace Korvane::Gameplay {

/// The way out of a level, or to what hangs at the end of a branch.
class EscapeRoute {
public:
    EscapeRoute() = default;
    explicit EscapeRoute(std::vector<Vec3> route) : way(std::move(route)) {}

    bool IsEmpty() const { return way.Points().size() < 2; }
    Vec3 Start() const { return way.Points().front(); }
    /// The farthest point of it to which one can fly straight. Who sees none is led to where it passes
    /// nearest, with the least rock between.
    Vec3 Target(Vec3 from) const;
    Vec3 Next(Vec3 from) const;                 ///< that point, looked for a few times a second: it takes long
    std::optional<Vec3> Ahead(Vec3 from) const; ///< none for who neither sees it nor is on it

private:
    Vec3 BehindLeastRock(Vec3 from) const;
    std::pair<float, float> Nearest(Vec3 from) const; ///< how far along that is, and how far away

    Way way;
    mutable Vec3 next{0};
    mutable float nextLook = 0;
};

} // namespace Korvane::Gameplay
