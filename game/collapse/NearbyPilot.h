#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/pilot/PlayerVitals.h"

namespace Korvane::Gameplay {

/// The pilot as seen by a collapse: thrown, shaken and hurt by how near things come, never by their touch. In a level without a
/// pilot these calls do nothing.
class NearbyPilot {
public:
    static NearbyPilot Find();

    explicit operator bool() const { return static_cast<bool>(vitals); }
    Vec3 Position() const;
    float DistanceTo(Vec3 point) const { return vitals ? glm::distance(Position(), point) : INFINITY; }
    bool IsIn(const Bounds& box) const { return vitals && box.Contains(Position()); }

    void Shake(float amount) const;
    void Shove(Vec3 from, float speed) const; ///< away, in metres a second
    void Hurt(float damage, Vec3 from) const;

private:
    Ref<PlayerVitals> vitals;
};

} // namespace Korvane::Gameplay
