#pragma once
#include "engine/physics/MovingBody.h"

namespace Engine {

/// A body that is a ball to everything else. Its object needs no collider: queries find the body's own, of its size in
/// metres whatever the object's scale. They see a new size from its next move on.
class BallBody : public MovingBody {
protected:
    void Created() override;
    void Destroyed() override;

    virtual float Reach() const = 0;
    /// Moves until something is in the way: that, or none. `touch` tells how far it came.
    Collider* Travel(Vec3 motion, Collider::Touch& touch, bool pastBodies = false);

    Ref<Collider> ball;

private:
    friend class BallCollider;
};

} // namespace Engine
