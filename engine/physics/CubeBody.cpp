#include "engine/physics/CubeBody.h"

namespace Engine {
namespace {

constexpr int Bounces = 3;         ///< a step
constexpr float BounceFrom = 0.5f; ///< metres a second
constexpr float LiesDownBelow = 1; ///< metres a second; faster cubes tumble
constexpr float QuietSpeed = 0.2f, QuietSpin = 0.5f, QuietSeconds = 0.4f;

/// The side of a turned cube that looks most along `direction`.
Vec3 SideToward(Quat rotation, Vec3 direction)
{
    const Mat3 axes = glm::mat3_cast(rotation);
    const Vec3 along = direction * axes;
    const Vec3 size = glm::abs(along);
    const int axis = size.x > size.y ? (size.x > size.z ? 0 : 2) : (size.y > size.z ? 1 : 2);
    return axes[axis] * std::copysign(1.0f, along[axis]);
}

} // namespace

void CubeBody::Step(float seconds)
{
    if (kinematic || asleep)
        return;
    Vec3 ground{0};
    bool firm = false;
    float left = seconds;
    for (int i = 0; i < Bounces && left > 0; ++i) {
        Collider::Touch touch;
        const Collider* met = Travel(velocity * left, touch);
        if (!met)
            break;
        left *= 1 - touch.at;
        ground = touch.normal;
        firm = !met->Body(); // what moves may leave: no sleep on it

        const float closing = -glm::dot(velocity, ground);
        const Vec3 slide = velocity + ground * closing;
        velocity = slide - Normalised(slide) * std::min(glm::length(slide), friction * closing);
        if (closing > BounceFrom)
            velocity += ground * (closing * bounce);
        spin = glm::mix(spin, glm::cross(ground, velocity) / Reach(), 0.5f); // it starts to roll
    }

    const bool slow = ground != Zero && glm::dot(velocity, velocity) < LiesDownBelow * LiesDownBelow;
    if (slow)
        spin = spin * 0.8f + glm::cross(SideToward(now.rotation, ground), ground) * 6.0f;
    if (spin != Zero)
        now.rotation = glm::normalize(glm::angleAxis(glm::length(spin) * seconds, Normalised(spin)) * now.rotation);

    const bool still = slow && firm && glm::length(velocity) < QuietSpeed && glm::length(spin) < QuietSpin;
    quiet = still ? quiet + seconds : 0;
    if (quiet >= QuietSeconds)
        Sleep();
}

Vec3 CubeBody::SpinBy(Vec3 turningPush) const { return turningPush * (6 / (mass * size * size)); }

} // namespace Engine
