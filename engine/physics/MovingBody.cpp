#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Bodies.h"
#include "engine/physics/PhysicsWorld.h"

namespace Engine {
namespace {

/// A kinematic body that is set farther away than this in one step was put there; it did not push its way.
constexpr float LongestStride = 2;

} // namespace

void MovingBody::Enabled()
{
    NoticeHand();
    last = now;
    PhysicsWorld::The().Enter(*this);
}

void MovingBody::Disabled() { PhysicsWorld::The().Leave(*this); }

void MovingBody::SetVelocity(Vec3 to)
{
    velocity = to;
    if (to != Zero)
        Wake();
}

void MovingBody::SetSpin(Vec3 to)
{
    spin = to;
    if (to != Zero)
        Wake();
}

void MovingBody::SetKinematic(bool on)
{
    if (kinematic == on)
        return;
    kinematic = on;
    velocity = spin = Zero;
    Wake();
}

void MovingBody::Sleep()
{
    asleep = true;
    velocity = spin = Zero;
}

void MovingBody::Wake()
{
    asleep = false;
    quiet = 0;
}

void MovingBody::ResetPose(Vec3 toPosition, Quat toRotation)
{
    now = last = {toPosition, toRotation};
    Show(now);
    Wake();
}

void MovingBody::Push(Vec3 impulse, Vec3 at)
{
    if (kinematic)
        return;
    SetVelocity(velocity + impulse / std::max(mass, 1e-6f));
    SetSpin(spin + SpinBy(glm::cross(at - CentreOfMass(), impulse)));
}

void MovingBody::Blow(Vec3 from, float radius, float speed, float upward)
{
    const Vec3 middle = CentreOfMass();
    const float distance = glm::distance(from, middle);
    if (distance < radius)
        ChangeVelocity(Normalised(middle - from + Up * upward) * (speed * (1 - distance / radius)));
}

void MovingBody::BeginMotion() const
{
    if (std::exchange(arrived, false))
        last = now;
}

void MovingBody::NoticeHand() const
{
    const Transform& pose = Pose();
    if (pose.Version() == shownVersion)
        return;
    shownVersion = pose.Version();
    const At found{pose.Position(), pose.Rotation()};
    if (found == shown)
        return; // only its scale changed
    const bool glides = kinematic && Time::InFixedStep() && glm::distance(found.position, now.position) < LongestStride;
    if (glides)
        BeginMotion();
    // What was left as shown stays where the physics have it: turning the object must not hold it back.
    if (found.position != shown.position)
        now.position = found.position;
    if (found.rotation != shown.rotation)
        now.rotation = found.rotation;
    if (!glides)
        last = now;
    shown = found;
}

void MovingBody::Show(const At& at)
{
    if (at == shown && Pose().Version() == shownVersion)
        return;
    Pose().SetPose(at.position, at.rotation);
    shownVersion = Pose().Version();
    shown = {Pose().Position(), Pose().Rotation()}; // as read back through all parents
}

void MovingBody::ShownToSimulated(Vec3& position, Quat& rotation) const
{
    NoticeHand();
    if (shown == now)
        return;
    const Quat back = glm::conjugate(shown.rotation);
    position = now.position + now.rotation * (back * (position - shown.position));
    rotation = glm::normalize(now.rotation * (back * rotation));
}

} // namespace Engine
