#include "engine/physics/Bodies.h"

namespace Engine {

void CubeBody::Step(float seconds)
{
    if (kinematic || asleep)
        return;
    Collider::Touch touch;
    Travel(velocity * seconds, touch);
}

Vec3 CubeBody::SpinBy(Vec3 turningPush) const { return turningPush * (6 / (mass * size * size)); }

} // namespace Engine
