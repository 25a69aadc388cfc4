#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// A pooled shot of an enemy.
class EnemyBolt : public Component {
public:
    /// Takes every flying one out of the air, before a restart or a new scene.
    static void ClearAll();
};

} // namespace Korvane::Gameplay
