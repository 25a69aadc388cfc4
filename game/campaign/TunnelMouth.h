#pragma once
#include "engine/core/Listed.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The mouth of a tunnel, which the cockpit outlines while it can be seen. It faces outward.
class TunnelMouth : public Listed<TunnelMouth> {
public:
    float halfWidth = 5, halfHeight = 5; ///< metres

    static TunnelMouth& Create(SceneObject& parent, Vec3 centre, Vec3 outward, float halfWidth, float halfHeight);

    Vec3 Point(float degrees) const; ///< of its outline
    /// 0..1, fades in and out. Call it once a frame.
    float Visibility(Vec3 from);
    bool InSight(Vec3 from) const;

private:
    float shown = 0, nextCheck = 0;
    bool inSight = false;
};

} // namespace Korvane::Gameplay
