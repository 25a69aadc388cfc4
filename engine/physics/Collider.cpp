/*
 * Keeps a collider known to the `ColliderTree` and tied to the body that carries it. Changes of
 * pose or shape only ask the tree to look again; `SettleNow` then works out body, place and
 * bounds, and `Body` and `WorldBounds` call `Renew` before they read them. `Lines`, `Overlaps` and
 * `Hold` are defaults built on `Line`, `WayOut` and `Sweep`, which a shape may replace with faster
 * ones.
 */
#include "engine/physics/Collider.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/MovingBody.h"
#include "engine/physics/PieceShape.h"
#include "engine/physics/Queries.h"

#include <utility>

namespace Engine {

Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::Enabled()
{
    Pose().Listen(*this);
    ColliderTree::The().LookAgain(*this);
}

void Collider::Disabled()
{
    if (const Ref<MovingBody> carrier = std::exchange(body, {})) // it must hear again when the shape comes back
        carrier->ShapeChanged();
    Pose().Unlisten(*this);
    ColliderTree::The().Leave(*this);
}

void Collider::PoseMoved() { ColliderTree::The().LookAgain(*this); }

void Collider::ShapeChanged()
{
    if (!IsActive())
        return;
    ColliderTree::The().LookAgain(*this);
    if (body)
        body->ShapeChanged();
}

MovingBody* Collider::Body() const
{
    // `Disabled` has cleared `body`, so the parents are searched instead.
    if (!IsActive())
        return Object().GetInParents<MovingBody>();
    ColliderTree::The().Renew();
    return body.Get();
}

bool Collider::Ignores(const MovingBody& other) const
{
    return std::any_of(ignored.begin(), ignored.end(),
                       [&](const Ref<Collider>& partner) { return partner && partner->Body() == &other; });
}

void Collider::Ignore(Collider& other, bool on)
{
    // Removes the old entry before adding, so a partner is never listed twice, and drops those
    // that are gone on the way.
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
    ColliderTree::The().Renew();
    return IsActive() ? bounds : Bounds{};
}

void Collider::SettleNow()
{
    Vec3 position = Pose().Position();
    Quat rotation = Pose().Rotation();
    const Ref<MovingBody> carrier = Object().GetInParents<MovingBody>();
    if (carrier != body) {
        // The body left behind must hear of it as well as the new one, since both change shape.
        if (body)
            body->ShapeChanged();
        if (carrier)
            carrier->ShapeChanged();
        body = carrier;
    }
    if (body)
        body->ShownToSimulated(position, rotation);
    // The turn comes before `Settle`, which may need it to find `middle`; the bounds come last, as
    // they need `middle` and `half`.
    place.turn = glm::mat3_cast(rotation);
    Settle(position, glm::abs(Pose().Scale()));
    // Absolute axes give the box around the turned box: half sizes of 1 turned by 45° about z
    // reach 1.41 along x and y.
    const Mat3 spread{glm::abs(place.turn[0]), glm::abs(place.turn[1]), glm::abs(place.turn[2])};
    bounds = Bounds::Around(middle, spread * half);
}

Vec3 Collider::Corner(int number) const
{
    return middle + place.turn * (half * Vec3{number & 1 ? 1 : -1, number & 2 ? 1 : -1, number & 4 ? 1 : -1});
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

void Collider::Hold(const BallFlight& piece, std::vector<BallContact>& contacts) const
{
    for (const PieceShape::Ball& ball : piece.balls) {
        const Vec3 from = piece.Place(ball), motion = piece.Motion(from);
        // Skips balls that can't reach the bounds in this step, before the costlier queries.
        if (bounds.SquaredDistance(from) > std::pow(ball.radius + BallContact::Margin + glm::length(motion), 2.0f))
            continue;
        Vec3 normal;
        Touch touch;
        // The ball is widened by the margin, so a surface that is near but not touched gives a
        // small positive distance. A depth of 0 leaves exactly `Margin`, which means nothing is
        // near and the sweep has to look ahead.
        float distance = BallContact::Margin - WayOut(from, ball.radius + BallContact::Margin, normal);
        if (distance == BallContact::Margin) {
            if (!Sweep(from, ball.radius, motion, false, touch))
                continue;
            normal = touch.normal;
            // The part of the way to the hit that runs against the normal: a motion of 1 straight
            // at a wall with `at` 0.25 gives 0.25.
            distance = -glm::dot(motion, normal) * touch.at;
        }
        contacts.push_back({&ball, this, from - normal * (ball.radius + distance), normal, distance});
    }
}

} // namespace Engine
