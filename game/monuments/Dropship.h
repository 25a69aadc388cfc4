#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

/// The mother ship and its 54 places for drones.
namespace Korvane::Monuments::Dropship {

inline constexpr Vec3 Anchor{-14, 0.02f, -6}; ///< the middle of its shadow on the ground
inline constexpr float Yaw = 24;

struct Slot {
    Vec3 position;
    Quat rotation; ///< looking outward
};
/// The pilot's own drone stands a little further out, so that it flies free.
Slot SlotAt(int index, bool forPilot);
Slot ToWorld(const Slot& local);

/// The ship, and a drone in every place behind those that are lost and the one that is flown.
void Build(SceneObject& root, int dronesLost);

} // namespace Korvane::Monuments::Dropship
