#pragma once
#include "engine/core/Math.h"
#include "engine/core/Ref.h"

#include <span>
#include <vector>

namespace Engine {

class Collider;
class MovingBody;

/// What a loose piece is to the solver: small balls all over its surface, and how its mass lies. In the space of the
/// body's object, in metres.
struct PieceShape {
    struct Ball {
        Vec3 centre;
        float radius;
        int id;    ///< the same from step to step, also while the piece is carved
        int solid; ///< the collider it belongs to
    };
    /// Neighbours, looked at together only where something is near.
    struct Cluster {
        Vec3 centre;
        float radius;
        size_t first, end; ///< of `balls`
    };
    std::vector<Ball> balls;
    std::vector<Cluster> clusters;
    std::vector<Ref<Collider>> solids;

    float volume = 0; ///< cubic metres
    Vec3 centre{0};   ///< of mass
    Vec3 inertia{0};  ///< for each kilogram, about the three axes through the centre

    Collider& SolidOf(const Ball& ball) const { return *solids[ball.solid]; }

    PieceShape() = default;
    explicit PieceShape(const MovingBody& body);
    /// The box around all solid shapes of a body.
    static Bounds BoxOf(const MovingBody& body);
};

/// Takes in one collider after the other.
class PieceBuilder {
public:
    /// The finest cells that pieces meet: a coarser ball would hang over their edges and sink into their gaps.
    static constexpr float LargestBall = 0.125f;

    explicit PieceBuilder(const MovingBody& body);
    void Add(Collider& collider);
    PieceShape Done();
    /// For a large collider, which tells of its parts on several threads: an empty one each, appended in their order.
    PieceBuilder Part() const;
    void Append(const PieceBuilder& part);

    // What colliders tell of themselves, in world space.
    void Ball(Vec3 centre, float radius, int id);
    void EndCluster(); ///< the balls that follow lie elsewhere
    /// A part of the mass: its volume, its middle, and how it lies about that: the mean of the products of each two axes.
    void Mass(double volume, glm::dvec3 middle, const glm::dmat3& spread = glm::dmat3{0});

private:
    Vec3 position;
    Mat3 turn;
    PieceShape shape;
    glm::dvec3 first{0}, second{0}; ///< moments
};

/// The balls of a piece on their way through one step.
struct BallFlight {
    std::span<const PieceShape::Ball> balls;
    Vec3 origin; ///< the body's place and turn
    Mat3 turn;
    Vec3 pivot;  ///< centre of mass
    Vec3 motion; ///< of the pivot in this step
    Vec3 spin;   ///< radians in this step

    Vec3 Place(const PieceShape::Ball& ball) const { return origin + turn * ball.centre; }
    Vec3 Motion(Vec3 place) const { return motion + glm::cross(spin, place - pivot); }
};

struct BallContact {
    const PieceShape::Ball* ball;
    const Collider* with;
    Vec3 point, normal; ///< on the surface of `with`, looking toward the ball
    float distance;     ///< below 0 inside

    static constexpr float Margin = 0.02f; ///< metres; a little ahead of the touch, so that rest is steady
};

} // namespace Engine
