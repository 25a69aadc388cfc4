#include "game/enemies/EnemyBolt.h"

#include "engine/core/SceneObject.h"

namespace Korvane::Gameplay {

void EnemyBolt::ClearAll()
{
    for (EnemyBolt* bolt : FindAll<EnemyBolt>())
        bolt->Object().SetActive(false);
}

} // namespace Korvane::Gameplay
