#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "game/common/Korvane.h"
#include "game/pilot/HitKind.h"

#include <span>
#include <variant>

namespace Korvane::Gameplay {
class PilotTarget;
class VoxelDroneAI;
} // namespace Korvane::Gameplay

/// What the pilot's weapons do, each with all that another machine needs to do the same: a match sends what it hears here,
/// and `LaserWeapon` repeats what it receives.
namespace Korvane::Weapons {

struct BoltShot {
    Vec3 muzzle, direction;
    float craterScale;
    bool pierces;
    int level; ///< of the plasma
};

/// A missile leaves. Until it explodes it goes by its number.
struct MissileShot {
    uint16_t number;
    int kind; ///< a `MissileType`, or `LaserWeapon::SeekerKind`
    Gameplay::VoxelDroneAI* target;
    Vec3 muzzle, direction, inherited; ///< the craft's own velocity comes on top
};
struct MissileSteered {
    uint16_t number;
    Vec3 position, direction;
};
struct MissileBurst {
    uint16_t number;
    Vec3 point, normal, direction;
    Gameplay::HitKind blast;
    float radius, harm;                  ///< to pilots around; it fades toward the radius
    const Gameplay::PilotTarget* struck; ///< has had its share
};

struct RailShot {
    Vec3 muzzle, direction, end;
};
struct CutShot { ///< one bite of the cutting beam
    Vec3 muzzle, origin, direction;
    float reach, depth, radius;
    Vec3 end;
};
struct ArcShot {
    Vec3 muzzle, aim;
    std::span<const Vec3> ends;
};

using Shot = std::variant<BoltShot, MissileShot, MissileSteered, MissileBurst, RailShot, CutShot, ArcShot>;
inline Event<const Shot&> Fired;

/// Open while a shot of the pilot's own carves: others hear of what it takes out of enemies. They nest.
class OwnShot {
public:
    static inline Event<> Over; ///< the outermost one has closed

    OwnShot() { ++open; }
    ~OwnShot()
    {
        if (--open == 0)
            Over();
    }
    OwnShot(const OwnShot&) = delete;
    static bool IsOpen() { return open > 0; }

private:
    static inline int open = 0;
};

} // namespace Korvane::Weapons
