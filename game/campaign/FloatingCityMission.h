#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The chain of tasks in the floating city.
class FloatingCityMission : public Component {
public:
    int DomeNodesTotal = 0, DomeNodesRemaining = 0;

    static FloatingCityMission* Current() { return nullptr; } ///< of the level, or none
    bool NearestActiveSubNode(Vec3 /*from*/, Vec3& /*centre*/) const { return false; }
};

} // namespace Korvane::Gameplay
