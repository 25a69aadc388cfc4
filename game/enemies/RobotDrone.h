#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class MovingBody;
}

namespace Korvane::Gameplay {

/// Lets a kinematic drone body bob and sway about the pose it had at start, and bursts it when its core is shot out.
class RobotDrone : public Component {
public:
    float bobHeight = 0.18f, bobSpeed = 1.3f, swayDegrees = 6;
    bool externallyDriven = false; ///< a brain moves the body and ends it

protected:
    void Started() override;
    void FixedUpdate() override;

private:
    void Burst(Vec3 corePos);

    Ref<MovingBody> rb;
    Vec3 home{0};
    Quat homeRot{1, 0, 0, 0};
    float phase = 0;
};

} // namespace Korvane::Gameplay
