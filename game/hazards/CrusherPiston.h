#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class MeshRenderer;
class PointLight;
} // namespace Engine

namespace Korvane::Gameplay {

class PlayerVitals;

/// A heavy block that slams across the way, holds, and draws back. Half a second ahead it hisses, and its edge flares up.
class CrusherPiston : public Component {
public:
    static constexpr float TellSeconds = 0.5f, ShortestCycle = 1.5f;

    static CrusherPiston& Create(SceneObject& parent, Vec3 retracted, Vec3 extended, Vec3 size, float cycleSeconds,
                                 float phaseOffset);
    static float Extension(float cycleTime, float cycleSeconds); ///< 0 drawn back, 1 slammed
    static float Tell(float cycleTime, float cycleSeconds);      ///< how brightly it warns, 0..1

    float CycleSeconds() const { return cycleSeconds; }

protected:
    void Update() override;
    void FixedUpdate() override;

private:
    float CycleTime() const;
    void Strike(Vec3 centre);

    Vec3 retractedPos{0}, extendedPos{0}, halfExtents{2.2f, 2.5f, 1.8f};
    float cycleSeconds = 3.2f, phaseOffset = 0, slamDamage = 32;
    Ref<PlayerVitals> vitals;
    float nextHitTime = -10;
    Ref<MeshRenderer> stripe;
    Ref<PointLight> hazardLight;
    bool telling = false;
};

} // namespace Korvane::Gameplay
