#include "engine/physics/Bodies.h"

namespace Engine {

struct LooseBody::Inner {};
LooseBody::LooseBody() = default;
LooseBody::~LooseBody() = default;

Vec3 LooseBody::SpinBy(Vec3 turningPush) const { return turningPush / std::max(mass, 1e-6f); }

} // namespace Engine
