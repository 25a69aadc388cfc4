#include "engine/physics/PhysicsWorld.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/Bodies.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/Queries.h"

namespace Engine {

PhysicsWorld& PhysicsWorld::The()
{
    static PhysicsWorld* world = new PhysicsWorld; // outlives statics that still hold bodies at exit
    return *world;
}

void PhysicsWorld::Enter(MovingBody& body) { bodies.push_back(&body); }
void PhysicsWorld::Leave(MovingBody& body) { std::erase(bodies, &body); }

void PhysicsWorld::BeginSteps()
{
    for (MovingBody* body : bodies) {
        body->NoticeHand();
        body->Show(body->now);
    }
}

void PhysicsWorld::Step(float seconds)
{
    for (MovingBody* body : bodies) {
        body->NoticeHand();
        body->BeginMotion();
        if (!body->kinematic && !body->asleep) {
            if (body->gravity)
                body->velocity += Physics::Gravity * seconds;
            body->velocity *= std::max(0.0f, 1 - body->damping * seconds);
            body->now.position += body->velocity * seconds;
        }
        body->arrived = true;
        body->Show(body->now);
    }
    ColliderTree::The().KeepBalanced();
}

void PhysicsWorld::ShowBetween(float share)
{
    for (MovingBody* body : bodies)
        if (body->interpolate && !(body->last == body->now))
            body->Show({glm::mix(body->last.position, body->now.position, share), glm::slerp(body->last.rotation, body->now.rotation, share)});
}

void PhysicsWorld::Clear() {}

} // namespace Engine
