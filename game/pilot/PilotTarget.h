#pragma once
#include "engine/core/Listed.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/pilot/HitKind.h"

namespace Engine {
class SweptBody;
}

namespace Korvane::Gameplay {

class PlayerVitals;

/// A craft that enemies hunt: the pilot's own, and in a match those of the others, which shots can hit.
class PilotTarget : public Listed<PilotTarget> {
public:
    Ref<PlayerVitals> vitals; ///< none on another pilot's craft
    Ref<SweptBody> body;

    virtual bool Alive() const;
    virtual Vec3 Velocity() const;
    virtual bool IsHostile() const { return false; } ///< to the pilot of this machine
    /// Call it when this machine's pilot has hit the craft. That craft's own machine counts the harm.
    virtual void TakeHit(HitKind, float /*harm*/, Vec3 /*from*/) {}

    static PilotTarget* Nearest(Vec3 from); ///< among those alive, or none
};

} // namespace Korvane::Gameplay
