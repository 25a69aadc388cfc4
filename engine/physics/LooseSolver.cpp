#include "engine/physics/LooseSolver.h"

#include "engine/jobs/Jobs.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/LooseBody.h"

#include <utility>

namespace Engine {
namespace {

btVector3 ToBullet(Vec3 v) { return {v.x, v.y, v.z}; }
Vec3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }

btDefaultCollisionConstructionInfo RoomForContacts()
{
    btDefaultCollisionConstructionInfo info;
    info.m_customCollisionAlgorithmMaxElementSize = sizeof(LooseContacts);
    return info;
}

} // namespace

void LoosePiece::Outline::getAabb(const btTransform& pose, btVector3& min, btVector3& max) const
{
    const btVector3 middle = pose * ToBullet(box.Centre()), half = pose.getBasis().absolute() * ToBullet(box.HalfSize());
    const btVector3 margin(BallContact::Margin, BallContact::Margin, BallContact::Margin);
    min = middle - half - margin;
    max = middle + half + margin;
}

LooseSolver::LooseSolver() : configuration(RoomForContacts()), contacts(std::make_unique<LooseContacts::Maker>())
{
    world.setGravity({0, 0, 0}); // bodies fall by themselves
    dispatcher.registerCollisionCreateFunc(EMPTY_SHAPE_PROXYTYPE, EMPTY_SHAPE_PROXYTYPE, contacts.get());
    everywhere.box = Bounds::Around(Vec3{0}, Vec3{1e6f});
    level.setCollisionShape(&everywhere);
    level.setCollisionFlags(btCollisionObject::CF_STATIC_OBJECT);
    level.forceActivationState(ISLAND_SLEEPING); // or sleeping pieces would be tested against it
}

LooseSolver::~LooseSolver()
{
    if (!bodies.empty())
        world.removeCollisionObject(&level);
}

void LooseSolver::Enter(LooseBody& body)
{
    if (bodies.empty())
        world.addCollisionObject(&level, btBroadphaseProxy::StaticFilter, btBroadphaseProxy::DefaultFilter);
    bodies.push_back(&body);
    body.piece->rigid.setUserPointer(&body);
}

void LooseSolver::Leave(LooseBody& body)
{
    std::erase(bodies, &body);
    if (body.piece->rigid.isInWorld())
        world.removeRigidBody(&body.piece->rigid);
    if (!bodies.empty())
        return;
    // Bullet remembers how it sorted boxes and shuffled contacts: the next level's pieces shall fall as if it were the first.
    world.removeCollisionObject(&level);
    pairs.resetPool(&dispatcher);
    solver.reset();
}

void LooseSolver::Step(float seconds)
{
    GetReady();
    bool anyAwake = false;
    for (LooseBody* body : bodies) {
        HandOver(*body);
        anyAwake |= !body->kinematic && !body->asleep;
    }
    if (!anyAwake)
        return;
    world.stepSimulation(seconds, 0);
    for (LooseBody* body : bodies)
        if (!body->kinematic)
            TakeBack(*body);
}

/// A collapse sends off many pieces in one step: their shapes are looked at on all cores.
void LooseSolver::GetReady()
{
    std::vector<LooseBody*> reshaped;
    std::copy_if(bodies.begin(), bodies.end(), std::back_inserter(reshaped),
                 [](const LooseBody* body) { return body->piece->reshaped && !body->kinematic; });
    ColliderTree::The().Renew();
    Jobs::For(static_cast<int>(reshaped.size()), 2, [&](int i) { reshaped[i]->Piece(); });
}

void LooseSolver::HandOver(LooseBody& body)
{
    LoosePiece& piece = *body.piece;
    btRigidBody& rigid = piece.rigid;
    const bool enters = !rigid.isInWorld() || rigid.isKinematicObject() != body.kinematic;
    const Vec3 centre = body.kinematic ? Zero : Balance(body);
    if (std::exchange(piece.resized, false) || enters) {
        const Bounds box = PieceShape::BoxOf(body);
        piece.outline.box = {box.min - centre, box.max - centre};
    }
    if (enters) {
        rigid.setSleepingThresholds(0.4f, 0.5f);
        if (rigid.isInWorld())
            world.removeRigidBody(&rigid);
        rigid.setMassProps(body.kinematic ? 0 : body.mass, {1, 1, 1});
        rigid.setCollisionFlags(body.kinematic ? btCollisionObject::CF_KINEMATIC_OBJECT : 0);
        // Kinematic bodies meet loose ones only.
        world.addRigidBody(&rigid, body.kinematic ? btBroadphaseProxy::KinematicFilter : btBroadphaseProxy::DefaultFilter,
                           body.kinematic ? btBroadphaseProxy::DefaultFilter : btBroadphaseProxy::AllFilter);
    }

    auto pose = [&](const MovingBody::At& at) {
        return btTransform({at.rotation.x, at.rotation.y, at.rotation.z, at.rotation.w},
                           ToBullet(at.position + at.rotation * centre));
    };
    rigid.setWorldTransform(pose(body.now));
    rigid.setInterpolationWorldTransform(pose(body.kinematic ? body.last : body.now)); // a kinematic body's way in this step
    rigid.setLinearVelocity(ToBullet(body.velocity));
    rigid.setAngularVelocity(ToBullet(body.spin));
    if (body.kinematic) {
        rigid.forceActivationState(body.now == body.last ? ISLAND_SLEEPING : ACTIVE_TAG); // a moving one keeps its load awake
        return;
    }
    rigid.setMassProps(body.mass, ToBullet(piece.Inertia() * body.mass));
    rigid.updateInertiaTensor();
    if (body.asleep)
        rigid.forceActivationState(ISLAND_SLEEPING);
    else if (!rigid.isActive() || body.quiet == 0)
        rigid.activate(true);
}

/// Brings mass and speed in line with what a carve has left of the piece, and returns its centre.
Vec3 LooseSolver::Balance(LooseBody& body)
{
    LoosePiece& piece = body.Piece();
    const PieceShape& shape = piece.shape;
    if (piece.weighed > 0 && shape.volume > 0 && piece.weighed != shape.volume) {
        body.mass *= shape.volume / piece.weighed;
        body.velocity += glm::cross(body.spin, body.now.rotation * (shape.centre - piece.balanced));
    }
    piece.weighed = shape.volume;
    piece.balanced = shape.centre;
    return shape.centre;
}

void LooseSolver::TakeBack(LooseBody& body)
{
    const btRigidBody& rigid = body.piece->rigid;
    body.asleep = !rigid.isActive();
    body.quiet = rigid.getDeactivationTime();
    body.velocity = FromBullet(rigid.getLinearVelocity());
    body.spin = FromBullet(rigid.getAngularVelocity());
    const btQuaternion turn = rigid.getWorldTransform().getRotation();
    body.now.rotation = glm::normalize(Quat{turn.w(), turn.x(), turn.y(), turn.z()});
    body.now.position = FromBullet(rigid.getWorldTransform().getOrigin()) - body.now.rotation * body.piece->shape.centre;
}

} // namespace Engine
