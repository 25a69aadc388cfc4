#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class PointLight;
struct Hit;
} // namespace Engine
namespace Korvane::FX {
class BeamVisual;
}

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

protected:
    void Update() override;

private:
    static EnemyBolt& Create();
    static EnemyBolt& Idle();
    void Launch(Vec3 position, Vec3 itsVelocity, float itsDamage, SceneObject* shooter, float itsFerocity);
    void SetLook();
    void PlaceStreak();
    Hit FindImpact(Vec3 step) const;
    void Impact(const Hit& hit);
    void StrikeWall(const Hit& hit) const;
    void Deactivate();

    inline static std::vector<Ref<EnemyBolt>> Pool; ///< every bolt of the scene
    inline static Ref<SceneObject> root;
    inline static int activeLights = 0;

    Ref<FX::BeamVisual> streak;
    Ref<PointLight> glow;
    Ref<SceneObject> owner;
    Vec3 velocity{0}, origin{0};
    Color plasma{1};
    float life = 0; ///< seconds left
    float damage = 0, ferocity = 0, streakLength = 0;
    bool active = false;
};

} // namespace Korvane::Gameplay
