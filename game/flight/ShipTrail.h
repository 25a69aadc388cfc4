#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <span>
#include <vector>

namespace Korvane::Gameplay {

/// Where the craft has flown, and so where it fits: wrecks, loot and hunters are placed along it. Also tells which points of a
/// level are free. Those queries cast many rays: use them to place things, not in every frame.
class ShipTrail : public Component {
public:
    static constexpr float Spacing = 1;       ///< metres
    static constexpr float JumpDistance = 12; ///< a longer move is a teleport and begins anew
    static constexpr size_t MaxPoints = 600;
    static constexpr float LingerRadius = 2.5f; ///< metres

    std::vector<Vec3> Points;    ///< oldest first
    float LingerSeconds() const; ///< how long it has stayed around one place by now

    /// Free for a sphere of that size, and inside the level.
    static bool IsOpen(Vec3 point, float radius);
    /// Not behind its walls. Under an open sky everything is inside.
    static bool InLevel(Vec3 point);
    /// The newest point of the trail that is open.
    static Vec3 OpenPoint(std::span<const Vec3> trail, Vec3 fallback, float radius);
    /// The point itself or an open one around it, in sight of it and `clearance` away from all in `avoid`. Where there
    /// is none, the point unchanged.
    static Vec3 OpenNear(Vec3 point, float radius, std::span<const Vec3> avoid, float clearance);
    /// Where a pilot can come back: near the checkpoint, else at the level's entrance.
    static Vec3 SafeCheckpoint(Vec3 saved, Vec3 entrance);

protected:
    void FixedUpdate() override;

private:
    Vec3 place{INFINITY}; ///< around which it stays
    float since = 0;      ///< game time
};

} // namespace Korvane::Gameplay
