#include "engine/physics/PhysicsWorld.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Stage.h"
#include "engine/physics/ColliderTree.h"

namespace Engine {
namespace {

/// Tells every component on the collider's object, and on its body's if that is another one.
void Touch(Collider& collider, const Contact& contact)
{
    std::vector<Ref<Component>> listeners;
    auto add = [&](const SceneObject& object) {
        for (const auto& component : object.Components())
            listeners.push_back(*component);
    };
    add(collider.Object());
    if (const MovingBody* body = collider.Body(); body && &body->Object() != &collider.Object())
        add(body->Object());
    for (const Ref<Component>& listener : listeners)
        if (listener) // an earlier one may have destroyed it
            Stage::The().Touch(*listener, contact);
}

} // namespace

PhysicsWorld& PhysicsWorld::The()
{
    static PhysicsWorld* world = new PhysicsWorld; // outlives statics that still hold bodies at exit
    return *world;
}

void PhysicsWorld::Enter(MovingBody& body)
{
    bodies.push_back(&body);
    if (auto* ball = dynamic_cast<SweptBody*>(&body))
        swept.push_back(ball);
    else if (auto* cube = dynamic_cast<CubeBody*>(&body))
        cubes.push_back(cube);
}

void PhysicsWorld::Leave(MovingBody& body)
{
    std::erase(bodies, &body);
    std::erase(swept, &body);
    std::erase(cubes, &body);
}

void PhysicsWorld::BeginSteps()
{
    for (MovingBody* body : bodies) {
        body->NoticeHand();
        body->Show(body->now);
    }
}

void PhysicsWorld::Step(float seconds)
{
    if (seconds <= 0)
        return;
    ++steps;
    for (MovingBody* body : bodies)
        body->Drive(seconds);
    for (SweptBody* body : swept) {
        body->Step(seconds);
        body->Show(body->now);
    }
    for (CubeBody* cube : cubes) {
        cube->Step(seconds);
        cube->Show(cube->now);
    }
    for (MovingBody* body : bodies)
        body->arrived = true;
    ColliderTree::The().KeepBalanced();
    TellAll();
}

void PhysicsWorld::TellAll()
{
    std::vector<Begun> contacts;
    contacts.swap(begun);
    for (const auto& [own, contact] : contacts) {
        if (own && contact.other)
            Touch(*own, contact);
        if (own && contact.other) // still, after all who were told
            Touch(*contact.other, {contact.point, -contact.normal, contact.speed, own, own->Body()});
    }
}

void PhysicsWorld::ShowBetween(float share)
{
    for (MovingBody* body : bodies)
        if (body->interpolate && !(body->last == body->now))
            body->Show({glm::mix(body->last.position, body->now.position, share), glm::slerp(body->last.rotation, body->now.rotation, share)});
}

void PhysicsWorld::Clear() {}

} // namespace Engine
