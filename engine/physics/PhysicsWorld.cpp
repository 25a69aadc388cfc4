#include "engine/physics/PhysicsWorld.h"

namespace Engine {
PhysicsWorld& PhysicsWorld::The()
{
    static PhysicsWorld world;
    return world;
}
void PhysicsWorld::BeginSteps() {}
void PhysicsWorld::Step(float) {}
void PhysicsWorld::ShowBetween(float) {}
void PhysicsWorld::Clear() {}
} // namespace Engine
