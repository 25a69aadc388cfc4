#include "engine/physics/BallBody.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/SphereCollider.h"

namespace Engine {
namespace {

/// Metres kept from a surface, so that sliding along it never starts inside.
constexpr float Skin = 0.001f;

} // namespace

/// The ball of a `BallBody`, as queries and other bodies meet it.
class BallCollider final : public SphereCollider {
public:
    Ref<BallBody> owner;

private:
    float Grown(Vec3) const override { return owner ? owner->Reach() : 0; }
};

void BallBody::Created()
{
    BallCollider& made = Object().Add<BallCollider>();
    made.owner = *this;
    ball = made;
}

void BallBody::Destroyed()
{
    if (ball)
        ball->Destroy();
}

Collider* BallBody::Travel(Vec3 motion, Collider::Touch& touch, bool pastBodies)
{
    // Less than this toward a surface is rounding. Grids leave out a little more by themselves: a cell that is only grazed
    // must not hide the ones behind it.
    const float radius = Reach(), graze = 5e-7f * glm::length(motion);
    const auto meets = [&](Collider& collider, Vec3 way, Collider::Touch& found) {
        return IsStoppedBy(collider) && !(pastBodies && collider.Body()) &&
               collider.Sweep(now.position, radius, way, true, found) && glm::dot(motion, found.normal) < -graze;
    };
    Collider* met = ColliderTree::The().First(Layers(), now.position, radius, motion, touch, meets);
    if (met) // the way ends a little earlier, never aside: another wall may be there
        touch.at = std::max(0.0f, touch.at + Skin / glm::dot(motion, touch.normal));
    now.position += motion * touch.at;
    return met;
}

} // namespace Engine
