#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// A weapon, upgrade or rack of missiles lying in a level.
class WeaponPickup : public Component {
public:
    /// Lays out what the run has left in this level or may find here: nothing yet.
    static void PlaceCampaignLoot(SceneObject& /*root*/, Vec3 /*entrance*/) {}
};

} // namespace Korvane::Gameplay
