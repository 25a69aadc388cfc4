#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "game/common/Korvane.h"
#include "game/net/NetBytes.h"
#include "game/pilot/Arsenal.h"
#include "game/pilot/HitKind.h"

#include <variant>
#include <vector>

namespace Korvane::Gameplay {
class PilotTarget;
class VoxelDroneAI;
} // namespace Korvane::Gameplay

/// The shots of the pilot's weapons, each with all that another machine needs to fire the same: a match sends those that it hears
/// of here, and `LaserWeapon` repeats those that it receives. `Fields` are those that travel.
namespace Korvane::Weapons {

struct BoltShot {
    Vec3 muzzle, direction;
    float craterScale;
    bool pierces;
    int level; ///< of the plasma
    void Fields(auto& wire)
    {
        wire(muzzle, direction, Net::Within{craterScale, 0, 1}, pierces, Net::Byte{level, Arsenal::MaxPlasma, 1});
    }
};

/// A missile leaves. Until it explodes it goes by its number.
struct MissileShot {
    uint16_t number;
    int kind;                          ///< a `MissileType`, or `LaserWeapon::SeekerKind`
    Gameplay::VoxelDroneAI* target;    ///< goes by a number that the match knows, after all else
    Vec3 muzzle, direction, inherited; ///< the craft's own velocity comes on top
    void Fields(auto& wire) { wire(number, Net::Byte{kind, Arsenal::MissileTypes}, muzzle, direction, inherited); }
};
struct MissileBurst {
    uint16_t number;
    Vec3 point, normal, direction;
    Gameplay::HitKind blast;
    float radius, harm;                  ///< to pilots around; it fades toward the radius
    const Gameplay::PilotTarget* struck; ///< has had its share
    void Fields(auto& wire) { wire(number, point, normal, direction); }
};
struct MissileSteered {
    uint16_t number;
    Vec3 position, direction;
    void Fields(auto& wire) { wire(number, position, direction); }
};

struct RailShot {
    Vec3 muzzle, direction, end;
    void Fields(auto& wire) { wire(muzzle, direction); }
};
struct CutShot { ///< one bite of the cutting beam
    Vec3 muzzle, origin, direction;
    float reach, depth, radius;
    Vec3 end;
    void Fields(auto& wire)
    {
        wire(muzzle, origin, direction, Net::Within{reach, 0, 40}, Net::Within{depth, 0, 8}, Net::Within{radius, 0, 1}, end);
    }
};
struct ArcShot {
    Vec3 muzzle, aim;
    std::vector<Vec3> ends;
    void Fields(auto& wire) { wire(muzzle, Net::Few(ends)); }
};

/// In the order of `Net::FireKind`.
using Shot = std::variant<BoltShot, MissileShot, MissileBurst, MissileSteered, RailShot, CutShot, ArcShot>;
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
