#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/core/Transform.h"

#include <vector>

struct btDbvtNode;

namespace Engine {

class MovingBody;
class PieceBuilder;
struct BallContact;
struct BallFlight;

/// How a collider lies in the world: lengths times `unit`, then turned, then moved.
struct Placement {
    Mat3 turn{1};
    Vec3 origin{0};
    float unit = 1; ///< metres

    Vec3 VectorIn(Vec3 world) const { return world * turn / unit; } // from the left a matrix turns back
    Vec3 PointIn(Vec3 world) const { return VectorIn(world - origin); }
    Vec3 PointOut(Vec3 local) const { return origin + turn * (local * unit); }
};

/// A solid shape that moves with its object and can be switched off. Its layer is its object's.
class Collider : public Component, private PoseListener {
public:
    bool trigger = false;              ///< found only by queries that ask for triggers; never stops anything
    float bounce = 0, friction = 0.6f; ///< felt by loose pieces; small bodies bring their own

    /// For queries: a body's colliders are where its last step left them, not where frames show them. Empty while switched off.
    Bounds WorldBounds() const;
    /// The body on this object or the nearest parent, which carries the shape; none for fixed geometry.
    MovingBody* Body() const;
    /// For both, also while either is switched off. See `Physics::Ignore`.
    void Ignore(Collider& other, bool on);
    bool Ignores(const MovingBody& other) const; ///< for some collider of it

    /// A touch by a line or a moving sphere. At 0.5 it lies half way along the motion.
    struct Touch {
        float at = 2;
        Vec3 normal{0};
        Int3 cell{0};
        bool back = false;
    };
    // What queries and bodies ask each shape, in world space. All are answered for the pose of the last query; game
    // code asks `Physics` instead.
    virtual bool Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const = 0;
    /// Every touch that counts as one hit of its own: one, but a grid answers for each of its chunks.
    virtual void Lines(Vec3 origin, Vec3 motion, bool backFaces, std::vector<Touch>& touches) const;
    virtual bool Sweep(Vec3 centre, float radius, Vec3 motion, bool overlapsToo, Touch& touch) const = 0;
    virtual bool Overlaps(Vec3 centre, float radius) const;
    /// The shortest way out of the shape for a sphere that overlaps it; 0 if it doesn't.
    virtual float WayOut(Vec3 centre, float radius, Vec3& direction) const = 0;
    /// Which way leads out of it there, when its roughness counts as the slope that it makes up within `reach`. Zero for
    /// shapes that are smooth.
    virtual Vec3 Slope(Vec3 centre, float reach) const { return Vec3{0}; }
    /// Where the balls of a loose piece touch it, or will in this step.
    virtual void Hold(const BallFlight& piece, std::vector<BallContact>& contacts) const;
    /// Tells what a loose piece gains by this shape: balls over its surface, and mass.
    virtual void Describe(PieceBuilder& piece) const = 0;
    Vec3 Corner(int number) const; ///< of its box, 0..7
    const Mat3& Turn() const { return place.turn; }
    /// Which part lies there, for shapes whose parts count as colliders of their own: a grid's chunks.
    virtual int PartAt(Vec3 point) const { return 0; }

    Collider();
    ~Collider() override;

protected:
    void Enabled() override;
    void Disabled() override;
    void ShapeChanged(); ///< the next query sees it

    /// Works out the fields below for an object that stands and is scaled like this; `place.turn` is known.
    virtual void Settle(Vec3 position, Vec3 scale) = 0;

    Placement place;
    Vec3 middle{0}, half{0}; ///< of the box around it, turned as it is; metres

private:
    friend class ColliderTree;
    void PoseMoved() override;
    void SettleNow();

    Bounds bounds;
    btDbvtNode* leaf = nullptr; ///< in the tree of its layer
    int layer = 0;
    bool stale = false;                 ///< listed for the next query to look at
    Ref<MovingBody> body;               ///< as of the last look
    std::vector<Ref<Collider>> ignored; ///< the other one lists this one too
};

} // namespace Engine
