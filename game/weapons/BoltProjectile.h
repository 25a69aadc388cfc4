#pragma once
#include "engine/render/Light.h"
#include "game/weapons/BoltProfile.h"
#include "game/weapons/Projectile.h"

namespace Korvane::FX {
class BeamVisual;
}

namespace Korvane::Weapons {

/// A streak of plasma that flies straight and bursts at what it hits. A piercing one goes through a single thin wall
/// first.
class BoltProjectile : public Projectile {
public:
    static constexpr int MaxActiveLights = 12; ///< bolts that light their way at the same time
    static constexpr float PierceScale = 0.7f; ///< what is left of a bolt behind a wall
    static constexpr float PierceDepth = 1;    ///< metres of wall

    static BoltProjectile& Create(SceneObject& parent, BoltProfile& profile, int hitMask);
    void Fire(Vec3 position, Vec3 direction, float scale, bool pierces, bool emitLight, float lightScale);
    void SetDamage(float amount) { damage = amount; } ///< to a pilot of a match; call it after firing

    static void ResetStatics() { activeLights = 0; }

protected:
    void Update() override;
    void Disabled() override;

private:
    void TakeLight(float scale);
    void PlaceStreak();
    void Arrive(const Hit& hit);
    bool StopsOnShip(const Hit& hit);
    void Impact(const Hit& hit, Vec3 direction, bool answers);
    static float ExitDistance(Vec3 point, Vec3 direction);

    BoltProfile profile;
    Ref<FX::BeamVisual> streak, twin, ribbon;
    Ref<PointLight> glowLight;
    float baseLightIntensity = 0;
    float craterScale = 1, damage = 0;
    bool pierce = false;
    bool lightOn = false; ///< counts among the lit ones

    static inline int activeLights = 0;
};

} // namespace Korvane::Weapons
