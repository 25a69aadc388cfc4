#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

/// The three bunkers in the crater's rim, and the gates in those that stand open.
namespace Korvane::Monuments::HubBunkers {

struct State {
    int planet = 1;         ///< 1 to 3
    bool uncharted = false; ///< has no names of its own
    int open = 1;           ///< so many stand open
    bool cleared[3] = {};
};

Vec3 Direction(int bunker); ///< from the crater's middle
void Build(SceneObject& root, const State& state);

} // namespace Korvane::Monuments::HubBunkers
