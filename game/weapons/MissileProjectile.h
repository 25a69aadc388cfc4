#pragma once
#include "engine/audio/Sound.h"
#include "engine/render/Light.h"
#include "game/blast/MissileProfile.h"
#include "game/weapons/Projectile.h"

#include <functional>
#include <optional>

namespace Korvane::FX {
class BeamVisual;
}
namespace Korvane::Gameplay {
class PilotTarget;
class VoxelDroneAI;
} // namespace Korvane::Gameplay

namespace Korvane::Weapons {

/// A missile: picks up speed, turns toward its target or the way it is steered, trails smoke, and explodes at what it
/// hits or when its fuel is gone.
class MissileProjectile : public Projectile {
public:
    /// Called once after the explosion, with a point in open air and the surface's normal. For this flight only.
    std::function<void(Vec3 point, Vec3 normal)> Burst;
    uint16_t NetSeq = 0;  ///< the match's number of this missile
    uint8_t NetOwner = 0; ///< the pilot who fired it, in a match

    static MissileProjectile& Create(SceneObject& parent, const MissileProfile& profile, int hitMask);
    void Fire(Gameplay::VoxelDroneAI* lockOn, Vec3 position, Vec3 direction, Vec3 inheritVelocity);
    void SteerTo(Vec3 direction) { steer = direction; }
    void Tick(float seconds);

    void DetonateNow();
    // A peer may send anything: what can't be is not believed.
    /// Another pilot's missile exploded there.
    void DetonateAt(Vec3 point, Vec3 normal, Vec3 direction);
    /// Another pilot's missile is there by now.
    void Correct(Vec3 position, Vec3 direction);

    Vec3 Direction() const { return Normalised(velocity); }
    float LifeFraction() const { return Clamp01(life / profile.life); }

protected:
    void Update() override;
    void Disabled() override;

private:
    void Guide(float seconds);
    void Burn();
    void Trail(Vec3 from, Vec3 to);
    /// The obstacle into which it ran.
    struct Struck {
        bool surface, answers;
        Gameplay::PilotTarget* pilot;
    };
    void Detonate(Vec3 point, Vec3 normal, const Struck& struck);
    void TellBurst(Vec3 point, Vec3 normal, Gameplay::PilotTarget* struck) const;

    MissileProfile profile;
    Ref<FX::BeamVisual> flame;
    Ref<PointLight> exhaust;
    Ref<AudioSource> motor;
    Ref<Gameplay::VoxelDroneAI> target;
    std::optional<Vec3> steer; ///< where it is to fly; keeps the last direction when the target is gone
    float smokeCarry = 0;      ///< metres since the last puff
};

} // namespace Korvane::Weapons
