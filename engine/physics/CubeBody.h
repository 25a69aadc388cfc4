#pragma once
#include "engine/physics/BallBody.h"

namespace Engine {

/// A small cube of debris: bounces, slides, lies down and falls asleep. Cheap enough for hundreds, so its contacts are
/// not told.
class CubeBody : public BallBody {
public:
    float size = 0.25f; ///< edge, metres
    float bounce = 0.35f, friction = 0.45f;

private:
    friend class PhysicsWorld;
    void Step(float seconds);
    float Reach() const override { return size * 0.5f; }
    Vec3 SpinBy(Vec3 turningPush) const override;
};

} // namespace Engine
