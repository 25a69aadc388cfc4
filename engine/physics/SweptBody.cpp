#include "engine/physics/SweptBody.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/ColliderTree.h"

namespace Engine {
namespace {

constexpr float BounceFrom = 1;        ///< metres a second; slower touches don't bounce, or it would never lie still
constexpr int Pushes = 4, Turns = 5;   ///< rounds a step; what is left over waits for the next one
constexpr float CourseSeconds = 0.12f; ///< how far back it looks to see whether it gets on
constexpr float LongestPush = 0.5f;    ///< metres a round: out of deep rock it takes several steps

/// The part of a velocity that leads into none of the walls: along one, along the crease of two, or nowhere.
Vec3 Along(const Vec3* walls, int count, Vec3 velocity)
{
    auto enters = [&](Vec3 v) {
        return std::any_of(walls, walls + count, [&](Vec3 wall) { return glm::dot(v, wall) < -1e-4f; });
    };
    for (int i = 0; i + 1 < count; ++i) {
        if (glm::dot(velocity, walls[i]) >= -1e-4f)
            continue;
        const Vec3 crease = Normalised(glm::cross(walls[i], walls[count - 1]));
        velocity = crease * glm::dot(velocity, crease);
        return enters(velocity) ? Zero : velocity;
    }
    return velocity;
}

} // namespace

void SweptBody::SetStepRotation(Quat to)
{
    BeginMotion();
    now.rotation = to;
}

Vec3 SweptBody::SpinBy(Vec3 turningPush) const { return turns ? turningPush * (2.5f / (mass * radius * radius)) : Zero; }

void SweptBody::Step(float seconds)
{
    if (kinematic || asleep)
        return;
    for (int i = 0; i < Pushes && PushOut(); ++i) {}
    Vec3 walls[Turns];
    const Vec3 wanted = velocity, start = now.position;
    const Collider* wall = nullptr;
    float left = seconds;
    for (int i = 0; i < Turns && left > 0; ++i) {
        Collider::Touch touch;
        Collider* met = Travel(velocity * left, touch);
        if (!met)
            break;
        left *= 1 - touch.at;
        Meet(*met, touch.normal);
        walls[i] = touch.normal;
        if (!met->Body()) {
            velocity = Along(walls, i + 1, velocity);
            wall = met;
        }
    }
    if (glides) {
        course += ((now.position - start) / seconds - course) * std::min(seconds / CourseSeconds, 1.0f);
        if (wall)
            Glide(*wall, wanted);
    }
    if (spin != Zero)
        now.rotation = glm::normalize(glm::angleAxis(glm::length(spin) * seconds, Normalised(spin)) * now.rotation);
    FeelTriggers();
}

/// After a step that a wall cut short: it keeps the speed that a smooth wall in that wall's place would leave it. It only
/// looks forward to the next step, which stops at the cells themselves.
void SweptBody::Glide(const Collider& along, Vec3 wanted)
{
    constexpr float Reach = 0.65f;             // metres around it that make up the slope
    constexpr float Start = 0.3f, Gain = 2.5f; // what holds it fast must not store up speed
    const Vec3 slope = along.Slope(now.position, radius + Reach);
    const float into = glm::dot(wanted, slope);
    if (into >= 0)
        return;
    const Vec3 slides = wanted - slope * into;
    const float speed = std::min(glm::length(slides), Start + Gain * glm::length(course));
    if (speed > glm::length(velocity))
        velocity = Normalised(slides) * speed;
}

/// Leaves what it overlaps. Moving things push first, but never through a wall.
bool SweptBody::PushOut()
{
    Collider* near[32];
    size_t count = 0;
    ColliderTree::The().Within(Layers(), Bounds::Around(now.position, Vec3{radius}), [&](Collider& collider) {
        if (IsStoppedBy(collider))
            near[count++] = &collider;
        return count < std::size(near);
    });
    std::stable_partition(near, near + count, [](Collider* collider) { return collider->Body() != nullptr; });

    bool pushed = false;
    for (size_t i = 0; i < count; ++i) {
        Vec3 direction;
        const float depth = near[i]->WayOut(now.position, radius, direction);
        if (depth < 1e-4f)
            continue;
        pushed = true;
        const Vec3 push = direction * std::min(depth + 1e-4f, LongestPush);
        const MovingBody* body = near[i]->Body();
        if (body) { // a light piece gives way itself
            Collider::Touch touch;
            Travel(body->IsKinematic() ? push : push * (body->mass / (body->mass + mass)), touch, true);
        } else {
            now.position += push;
        }
        Meet(*near[i], direction);
    }
    return pushed;
}

void SweptBody::Meet(Collider& other, Vec3 normal)
{
    const Vec3 point = now.position - normal * radius;
    MovingBody* body = other.Body();
    const Vec3 its = body ? body->PointVelocity(point) : Zero;
    const float closing = glm::dot(its - velocity, normal);
    if (closing <= 0)
        return;
    Feel(*ball, other, point, normal, closing);

    const float change = closing > BounceFrom ? closing * (1 + bounce) : closing;
    if (body && !body->IsKinematic()) {
        const float impulse = change / (1 / mass + body->Yields(point, normal));
        velocity += normal * (impulse / mass);
        body->Push(normal * -impulse, point);
    } else {
        velocity += normal * change;
    }
    const Vec3 slide = ProjectOnPlane(velocity - its, normal);
    velocity -= Normalised(slide) * std::min(glm::length(slide), friction * change);
    if (turns)
        spin = glm::cross(normal, velocity - its) / radius;
}

void SweptBody::FeelTriggers()
{
    Bounds path;
    path.Add(last.position);
    path.Add(now.position);
    ColliderTree::The().Within(Layers(), path.Grown(radius), [&](Collider& collider) {
        Collider::Touch touch;
        const Vec3 motion = now.position - last.position;
        if (collider.trigger && Meets(collider) &&
            (collider.Overlaps(now.position, radius) || collider.Sweep(last.position, radius, motion, true, touch)))
            Feel(*ball, collider, now.position, -Normalised(motion), glm::length(velocity));
        return true;
    });
}

} // namespace Engine
