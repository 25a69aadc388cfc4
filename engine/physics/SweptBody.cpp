#include "engine/physics/Bodies.h"

namespace Engine {

void SweptBody::SetStepRotation(Quat to)
{
    BeginMotion();
    now.rotation = to;
}

Vec3 SweptBody::SpinBy(Vec3 turningPush) const { return turns ? turningPush * (2.5f / (mass * radius * radius)) : Zero; }

} // namespace Engine
