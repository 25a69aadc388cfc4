#include "engine/physics/MovingBody.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/physics/Queries.h"

#include <utility>

namespace Engine {
namespace {

/// A kinematic body that is set farther away than this in one step was put there; it did not push its way.
constexpr float LongestStride = 2;

/// Steps without a touch after which the next one is a new contact: what bounces lightly or slides is not told anew.
constexpr int TouchLasts = 8;

} // namespace

/// Shapes that are there already find their body, or that they have none any more.
void MovingBody::TellShapes()
{
    for (Collider* shape : Object().AllInChildren<Collider>())
        if (shape->IsActive())
            ColliderTree::The().LookAgain(*shape);
}

void MovingBody::Enabled()
{
    TellShapes();
    NoticeHand();
    last = now;
    PhysicsWorld::The().Enter(*this);
}

void MovingBody::Disabled()
{
    TellShapes();
    PhysicsWorld::The().Leave(*this);
}

void MovingBody::SetVelocity(Vec3 to)
{
    if (kinematic)
        return;
    velocity = to;
    if (to != Zero)
        Wake();
}

void MovingBody::SetSpin(Vec3 to)
{
    if (kinematic)
        return;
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
    NoticeHand();
    asleep = true;
    velocity = spin = Zero;
    ColliderTree::The().Renew();
    asleepSince = ColliderTree::The().Disturbances(); // what was built round it so far doesn't wake it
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
    SetVelocity(velocity + impulse / std::max(mass, 1e-6f));
    SetSpin(spin + SpinBy(glm::cross(at - CentreOfMass(), impulse)));
}

void MovingBody::Blow(Vec3 from, float radius, float speed, float upward)
{
    const float distance = DistanceTo(from);
    if (distance < radius)
        ChangeVelocity(Normalised(CentreOfMass() - from + Up * upward) * (speed * (1 - distance / radius)));
}

float MovingBody::Yields(Vec3 at, Vec3 direction) const
{
    const Vec3 arm = at - CentreOfMass();
    return 1 / mass + glm::dot(glm::cross(SpinBy(glm::cross(arm, direction)), arm), direction);
}

uint32_t MovingBody::Layers() const { return Physics::LayersMeeting(Object().Layer()); }

void MovingBody::Feel(Collider& own, Collider& other, Vec3 point, Vec3 normal, float speed)
{
    const int64_t step = PhysicsWorld::The().StepsMade();
    const int part = other.PartAt(point - normal * 0.01f); // clearly on its side
    const auto known = std::find_if(touching.begin(), touching.end(),
                                    [&](const Felt& felt) { return felt.other == &other && felt.part == part; });
    if (known != touching.end()) {
        const bool still = step - known->step <= TouchLasts;
        known->step = step;
        if (still)
            return;
    } else {
        std::erase_if(touching, [&](const Felt& felt) { return step - felt.step > TouchLasts; });
        touching.push_back({other, part, step});
    }
    PhysicsWorld::The().Tell(own, {point, normal, speed, other, other.Body()});
}

void MovingBody::Drive(float seconds)
{
    NoticeHand();
    BeginMotion();
    if (kinematic) {
        velocity = (now.position - last.position) / seconds;
        const Quat turn = now.rotation * glm::conjugate(last.rotation);
        spin = Vec3{turn.x, turn.y, turn.z} * (std::copysign(2.0f, turn.w) / seconds); // small turns: the sine is the angle
    } else if (!asleep) {
        if (gravity)
            velocity += Physics::Gravity * seconds;
        velocity *= std::max(0.0f, 1 - damping * seconds);
        spin *= std::max(0.0f, 1 - spinDamping * seconds);
    }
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
    rides = kinematic && Object().Parent() && Object().Parent()->GetInParents<MovingBody>();
    const At found{pose.Position(), pose.Rotation()};
    if (found == shown)
        return; // only its scale changed
    const bool glides = kinematic && Time::InFixedStep() && glm::distance(found.position, now.position) < LongestStride;
    if (glides)
        BeginMotion();
    if (glm::distance(found.position, shown.position) > 0.001f || Angle(found.rotation, shown.rotation) > 0)
        asleep = false, quiet = 0; // less than that is rounding, under a new parent for one
    // The game may set the place or the turn alone. The other one is then older than the body's own, and must not hold it back.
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
    if (rides || (at == shown && Pose().Version() == shownVersion))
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
