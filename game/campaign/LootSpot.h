#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/pilot/Loot.h"

#include <string>

namespace Korvane::Gameplay {

/// A place where a builder wants loot. The run decides whether there is any, and which, once the level is built.
class LootSpot : public Component {
public:
    std::string key; ///< its name among the level's spots
    bool isArmory = false;
    Weapons::UpgradeId preferred = Weapons::UpgradeId::None; ///< of an armory

    static LootSpot& Create(SceneObject& parent, Vec3 position, std::string key);
    static LootSpot& CreateArmory(SceneObject& parent, Vec3 position, std::string key, Weapons::UpgradeId preferred);
};

} // namespace Korvane::Gameplay
