#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/blast/IShotReceiver.h"
#include "game/common/Korvane.h"

namespace Engine {
class PointLight;
}
namespace Korvane::FX {
class BeamVisual;
}

namespace Korvane::Gameplay {

class PlayerVitals;

/// A turret whose red beam swings to and fro across the way and burns every pilot who crosses it. A few shots destroy it.
class SweepingHazardBeam : public Component, public Weapons::IShotReceiver {
public:
    float sweepAngle = 52;   ///< degrees to either side
    float sweepSpeed = 1.6f; ///< radians a second of its swing
    float phaseOffset = 0, maxRange = 22, damagePerTick = 14;

    static SweepingHazardBeam& Create(SceneObject& parent, Vec3 pos, Vec3 baseDir, Vec3 axis, float angleDeg, float speed,
                                      float phase);
    void OnShot(Vec3 point, Vec3 direction) override;
    Vec3 Direction() const; ///< of the beam, now

protected:
    void Update() override;

private:
    void Burn(Vec3 from, Vec3 to);
    void BlowUp();

    Vec3 baseForward = Down, sweepAxis = Forward;
    Ref<FX::BeamVisual> beam;
    Ref<PointLight> sparkLight;
    Ref<PlayerVitals> vitals;
    int hp = 3;
    float nextDamageTime = -10, nextSparkTime = -10;
};

} // namespace Korvane::Gameplay
