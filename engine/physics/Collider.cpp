#include "engine/physics/Collider.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/Bodies.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/Queries.h"

namespace Engine {

Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::Enabled()
{
    Pose().Listen(*this);
    ColliderTree::The().Enter(*this);
}

void Collider::Disabled()
{
    Pose().Unlisten(*this);
    ColliderTree::The().Leave(*this);
}

void Collider::PoseMoved() { ColliderTree::The().LookAgain(*this); }

void Collider::ShapeChanged()
{
    if (IsActive())
        ColliderTree::The().LookAgain(*this);
}

MovingBody* Collider::Body() const
{
    if (!IsActive())
        return Object().GetInParents<MovingBody>();
    ColliderTree::The().Renew();
    return body.Get();
}

bool Collider::Ignores(const SceneObject& object) const
{
    return std::any_of(ignored.begin(), ignored.end(), [&](const Ref<Collider>& other) { return other && &other->Object() == &object; });
}

void Collider::Ignore(Collider& other, bool on)
{
    auto set = [on](Collider& of, Collider& partner) {
        std::erase_if(of.ignored, [&](const Ref<Collider>& old) { return !old || old == &partner; });
        if (on)
            of.ignored.push_back(partner);
    };
    set(*this, other);
    set(other, *this);
}

Bounds Collider::WorldBounds() const
{
    if (IsActive())
        ColliderTree::The().Renew();
    else
        const_cast<Collider*>(this)->SettleNow(); // nobody looks after it while it is switched off
    return bounds;
}

void Collider::SettleNow()
{
    Vec3 position = Pose().Position();
    Quat rotation = Pose().Rotation();
    body = Object().GetInParents<MovingBody>();
    if (body)
        body->ShownToSimulated(position, rotation);
    place.turn = glm::mat3_cast(rotation);
    Vec3 middle;
    const Vec3 half = Settle(position, glm::abs(Pose().Scale()), middle);
    const Mat3 spread{glm::abs(place.turn[0]), glm::abs(place.turn[1]), glm::abs(place.turn[2])};
    bounds = Bounds::Around(middle, spread * half);
}

void Collider::Lines(Vec3 origin, Vec3 motion, bool backFaces, std::vector<Touch>& touches) const
{
    Touch touch;
    if (Line(origin, motion, backFaces, touch))
        touches.push_back(touch);
}

bool Collider::Overlaps(Vec3 centre, float radius) const
{
    Vec3 direction;
    return WayOut(centre, radius, direction) > 0;
}

} // namespace Engine
