#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Weapons {

/// Something that reacts to being shot: a switch, a lock, a hazard. Weapons look for it on the object they hit and on its
/// parents.
class IShotReceiver {
public:
    virtual ~IShotReceiver() = default;
    virtual void OnShot(Vec3 point, Vec3 direction) = 0; ///< the direction has unit length
};

} // namespace Korvane::Weapons
