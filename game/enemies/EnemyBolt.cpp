#include "game/enemies/EnemyBolt.h"

#include "engine/core/SceneObject.h"

namespace Korvane::Gameplay {

void EnemyBolt::Fire(Vec3 position, Vec3 direction, float speed, float damage, SceneObject* owner, float ferocity, bool)
{
    Fired(position, direction, speed, damage, owner, ferocity);
}

void EnemyBolt::ClearAll()
{
    for (EnemyBolt* bolt : FindAll<EnemyBolt>())
        bolt->Object().SetActive(false);
}

void EnemyBolt::ResetStatics() {}

float EnemyBolt::BiteRadius(float ferocity) { return 0.24f + 0.424f * glm::clamp(ferocity, 0.0f, 1.0f); }

} // namespace Korvane::Gameplay
