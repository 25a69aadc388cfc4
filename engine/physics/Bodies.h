#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/physics/Collider.h"

#include <memory>

namespace Engine {

/// What `Touched` hears: a contact that begins.
struct Contact {
    Vec3 point{0}, normal{0}; ///< the normal points toward the object that is told
    float speed = 0;          ///< how fast the two closed in
    Ref<Collider> other;
    Ref<MovingBody> otherBody; ///< none for fixed geometry
};

/// Something that moves by its own speed and can be pushed. Frames see poses between the last two steps; steps and
/// queries see where it is.
class MovingBody : public Component {
public:
    float mass = 1;
    float damping = 0, spinDamping = 0.05f; ///< share of speed lost each second
    bool gravity = true;
    bool interpolate = true;

    virtual Vec3 Velocity() const = 0;
    virtual void SetVelocity(Vec3 to) = 0;
    virtual Vec3 Spin() const = 0; ///< radians a second about the axis it points along
    virtual void SetSpin(Vec3 to) = 0;
    virtual bool IsKinematic() const = 0;
    virtual void SetKinematic(bool on) = 0; ///< on: moves only as its transform is set, and pushes what it meets
    virtual bool IsAsleep() const = 0;
    virtual void Sleep() = 0;
    virtual void Wake() = 0;

    virtual Vec3 Position() const = 0; ///< of the physics pose
    virtual Quat Rotation() const = 0;
    /// Puts the body there without a trace of motion in between.
    virtual void ResetPose(Vec3 position, Quat rotation) = 0;
    virtual Vec3 CentreOfMass() const { return Position(); }

    Vec3 PointVelocity(Vec3 at) const { return Velocity() + glm::cross(Spin(), at - CentreOfMass()); }
    /// A push at a point, in newton seconds. Wakes the body.
    virtual void Push(Vec3 impulse, Vec3 at) = 0;
    void ChangeVelocity(Vec3 by)
    {
        Wake();
        SetVelocity(Velocity() + by);
    }
    /// Thrown outward from a blast: `speed` at its centre falling to nothing at `radius`, as if the blast lay
    /// `upward` metres lower.
    void Blow(Vec3 centre, float radius, float speed, float upward);
};

/// A sphere that sweeps its way: never tunnels, never catches on seams. The craft and its flares.
class SweptBody : public MovingBody {
public:
    float radius = 0.45f;
    float bounce = 0.05f, friction = 0;
    bool turns = false; ///< false: contacts never turn it

    Vec3 Velocity() const override { return velocity; }
    void SetVelocity(Vec3 to) override { velocity = to; }
    Vec3 Spin() const override { return spin; }
    void SetSpin(Vec3 to) override { spin = to; }
    bool IsKinematic() const override { return kinematic; }
    void SetKinematic(bool on) override;
    bool IsAsleep() const override { return false; }
    void Sleep() override {}
    void Wake() override {}
    Vec3 Position() const override { return position; }
    Quat Rotation() const override { return rotation; }
    void ResetPose(Vec3 toPosition, Quat toRotation) override;
    void SetStepRotation(Quat to) { rotation = to; } ///< in a fixed step: how it is turned from now on
    void Push(Vec3 impulse, Vec3 at) override;

    SweptBody();
    ~SweptBody() override;

private:
    friend class PhysicsWorld;
    Vec3 velocity{0}, spin{0}, position{0}, lastPosition{0};
    Quat rotation{1, 0, 0, 0}, lastRotation{1, 0, 0, 0};
    bool kinematic = false, placed = false;
};

/// A small cube of debris: bounces, slides, lies down and falls asleep. Cheap enough for hundreds.
class CubeBody : public MovingBody {
public:
    float size = 0.25f; ///< edge, metres
    float bounce = 0.35f, friction = 0.45f;

    Vec3 Velocity() const override { return velocity; }
    void SetVelocity(Vec3 to) override { velocity = to; }
    Vec3 Spin() const override { return spin; }
    void SetSpin(Vec3 to) override { spin = to; }
    bool IsKinematic() const override { return kinematic; }
    void SetKinematic(bool on) override { kinematic = on; }
    bool IsAsleep() const override { return asleep; }
    void Sleep() override { asleep = true, velocity = spin = Vec3{0}; }
    void Wake() override { asleep = false, quiet = 0; }
    Vec3 Position() const override { return position; }
    Quat Rotation() const override { return rotation; }
    void ResetPose(Vec3 toPosition, Quat toRotation) override;
    void Push(Vec3 impulse, Vec3 at) override;

    CubeBody();
    ~CubeBody() override;

private:
    friend class PhysicsWorld;
    Vec3 velocity{0}, spin{0}, position{0}, lastPosition{0};
    Quat rotation{1, 0, 0, 0}, lastRotation{1, 0, 0, 0};
    float quiet = 0; ///< seconds without motion
    bool kinematic = false, asleep = false;
};

/// A loose piece: everything solid on its object and below moves as one. Cells of several sizes and plain boxes may
/// lie together; the centre of mass follows what is left after a carve. A kinematic one is a drone's or lift's body.
class LooseBody : public MovingBody {
public:
    Vec3 Velocity() const override;
    void SetVelocity(Vec3 to) override;
    Vec3 Spin() const override;
    void SetSpin(Vec3 to) override;
    bool IsKinematic() const override { return kinematic; }
    void SetKinematic(bool on) override;
    bool IsAsleep() const override;
    void Sleep() override;
    void Wake() override;
    Vec3 Position() const override;
    Quat Rotation() const override;
    void ResetPose(Vec3 toPosition, Quat toRotation) override;
    Vec3 CentreOfMass() const override;
    void Push(Vec3 impulse, Vec3 at) override;
    void ShapeChanged(); ///< a collider below was added, removed or carved

    LooseBody();
    ~LooseBody() override;

private:
    friend class PhysicsWorld;
    struct Inner; ///< the solver's side
    std::unique_ptr<Inner> inner;
    bool kinematic = false;
};

} // namespace Engine
