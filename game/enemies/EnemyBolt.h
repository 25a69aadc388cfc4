#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// A bolt of an enemy: flies straight, hurts the pilot, melts a bite out of anything else. `ferocity`, 0 for a scout to
/// 1.15, makes it longer, brighter and redder, and its bite larger.
class EnemyBolt : public Component {
public:
    /// Every bolt before it flies, so that a match can show it on other machines:
    /// position, direction, speed, damage, owner, ferocity.
    inline static Event<Vec3, Vec3, float, float, SceneObject*, float> Fired;

    /// The direction needs no unit length. A muzzle inside the level fires nothing, unless the caller has already tested it.
    static void Fire(Vec3 position, Vec3 direction, float speed, float damage, SceneObject* owner, float ferocity,
                     bool precheckedMuzzle = false);
    /// Takes every flying one out of the air, before a restart or a new scene.
    static void ClearAll();
    static void ResetStatics();
    static float BiteRadius(float ferocity); ///< of the hole in a wall
};

} // namespace Korvane::Gameplay
