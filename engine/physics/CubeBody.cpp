#include "engine/physics/Bodies.h"

namespace Engine {

Vec3 CubeBody::SpinBy(Vec3 turningPush) const { return turningPush * (6 / (mass * size * size)); }

} // namespace Engine
