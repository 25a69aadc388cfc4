#pragma once
#include "engine/physics/BallBody.h"

namespace Engine {

/// A sphere that sweeps its way: never tunnels, never catches on seams. The craft and its flares.
class SweptBody : public BallBody {
public:
    float radius = 0.45f;
    float bounce = 0.05f, friction = 0;
    bool turns = false;  ///< false: contacts never turn it
    bool glides = false; ///< steps of cells are a slope to it, along which it keeps its speed

    void SetStepRotation(Quat to); ///< in a fixed step: how it is turned from now on

private:
    friend class PhysicsWorld;
    void Step(float seconds);
    bool PushOut();
    void Meet(Collider& other, Vec3 normal);
    void Glide(const Collider& along, Vec3 wanted);
    void FeelTriggers();
    float Reach() const override { return radius; }
    Vec3 SpinBy(Vec3 turningPush) const override;

    Vec3 course{0}; ///< speed at which it got on of late
};

} // namespace Engine
