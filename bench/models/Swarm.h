#pragma once
#include "engine/core/SceneObject.h"
#include "tests/TestHall.h"

/// Many small bodies: drones that hang before an eye in the test hall, and rubble that falls into a heap on its floor.
namespace Swarm {

void AddDrones(Engine::SceneObject& root, const TestHall::View& view, int count);

constexpr Engine::Vec3 Heap{50, 12.6f, 147};
void DropRubble(Engine::SceneObject& root, int pieces);

} // namespace Swarm
