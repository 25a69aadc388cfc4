#include "engine/physics/PhysicsWorld.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Stage.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/LooseSolver.h"
#include "engine/physics/Queries.h"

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

PhysicsWorld::PhysicsWorld() : loose(std::make_unique<LooseSolver>()) {}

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
    else if (auto* piece = dynamic_cast<LooseBody*>(&body))
        loose->Enter(*piece);
}

void PhysicsWorld::Leave(MovingBody& body)
{
    std::erase(bodies, &body);
    std::erase(swept, &body);
    std::erase(cubes, &body);
    if (auto* piece = dynamic_cast<LooseBody*>(&body))
        loose->Leave(*piece);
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
    WakeWhatLeaned();
    for (MovingBody* body : bodies)
        body->Drive(seconds);
    for (SweptBody* body : swept) {
        body->Step(seconds);
        body->Show(body->now);
    }
    loose->Step(seconds);
    for (CubeBody* cube : cubes)
        cube->Step(seconds);
    for (MovingBody* body : bodies) {
        body->Show(body->now);
        body->arrived = true;
    }
    ColliderTree::The().KeepBalanced();
    TellAll();
}

void PhysicsWorld::WakeWhatLeaned()
{
    constexpr float Near = 0.05f;
    for (const auto& [box, layer, number] : ColliderTree::The().TakeDisturbed())
        ColliderTree::The().Within(Physics::LayersMeeting(layer), box.Grown(Near), [number = number](Collider& collider) {
            if (MovingBody* body = collider.Body(); body && body->IsAsleep() && body->asleepSince < number)
                body->Wake();
            return true;
        });
}

void PhysicsWorld::TellAll()
{
    std::vector<Begun> contacts;
    contacts.swap(begun);
    for (const auto& [own, contact] : contacts) {
        if (own && contact.other)
            Touch(*own, contact);
        if (own && contact.other) // a listener may have destroyed either
            Touch(*contact.other, {contact.point, -contact.normal, contact.speed, own, own->Body()});
    }
}

void PhysicsWorld::ShowBetween(float share)
{
    for (MovingBody* body : bodies)
        if (body->interpolate && !(body->last == body->now))
            body->Show({glm::mix(body->last.position, body->now.position, share),
                        glm::slerp(body->last.rotation, body->now.rotation, share)});
}

void PhysicsWorld::Clear()
{
    begun.clear();
    ColliderTree::The().TakeDisturbed();
    for (int a = 0; a < 32; ++a)
        for (int b = a; b < 32; ++b)
            Physics::IgnoreLayers(a, b, false);
}

} // namespace Engine
