#pragma once
#include "engine/physics/LooseContacts.h"
#include "engine/physics/PieceShape.h"

#include <btBulletDynamicsCommon.h>

#include <vector>

namespace Engine {

class LooseBody;

/// A body as Bullet knows it: a box that only tells where it is. What it touches is found by colliders of ours.
struct LoosePiece {
    class Outline final : public btEmptyShape {
    public:
        void getAabb(const btTransform& pose, btVector3& min, btVector3& max) const override;
        Bounds box{Vec3{0}, Vec3{0}};
    };

    PieceShape shape;
    Outline outline;
    btRigidBody rigid{0, nullptr, &outline};
    bool reshaped = true; ///< `shape` is out of date
    bool resized = true;  ///< `outline` is out of date
    float weighed = 0;    ///< the volume that the body's mass is for
    Vec3 balanced{0};     ///< the centre that its velocity is for

    Vec3 Inertia() const { return glm::max(shape.inertia, Vec3{1e-4f}); } ///< for each kilogram
};

/// Moves loose pieces through Bullet. It is handed the state of every piece before a step and gives it back after.
class LooseSolver {
public:
    LooseSolver();
    ~LooseSolver();

    void Enter(LooseBody& body);
    void Leave(LooseBody& body);
    void Step(float seconds);

private:
    void GetReady();
    void HandOver(LooseBody& body);
    static Vec3 Balance(LooseBody& body);
    void TakeBack(LooseBody& body);

    btDefaultCollisionConfiguration configuration;
    LooseDispatcher dispatcher{&configuration};
    btDbvtBroadphase pairs;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world{&dispatcher, &pairs, &solver, &configuration};
    std::unique_ptr<btCollisionAlgorithmCreateFunc> contacts;
    LoosePiece::Outline everywhere;
    btCollisionObject level; ///< stands for everything that belongs to no loose body
    std::vector<LooseBody*> bodies;
};

} // namespace Engine
