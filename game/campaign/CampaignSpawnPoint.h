#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>
#include <string_view>

namespace Korvane::Gameplay {

/// A named place where a pilot may enter a level.
class CampaignSpawnPoint : public Component {
public:
    std::string spawnId;

    static CampaignSpawnPoint& Create(SceneObject& parent, const std::string& id, Vec3 pos, Quat rot);
    /// False, a zero position and no turn when the scene has no such point.
    static bool TryFind(std::string_view id, Vec3& pos, Quat& rot);
};

} // namespace Korvane::Gameplay
