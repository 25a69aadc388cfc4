#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/pilot/HitMark.h"

namespace Korvane::Gameplay {

/// The pilot's shield and hull: takes all damage, mends the shield, and ends the craft when the hull is gone.
class PlayerVitals : public Component {
public:
    float maxShield = 100, hullCapacity = 270;
    float regenDelay = 4, regenRate = 12;

    float Shield = 100, Hull = 270;
    float LastHitTime = -100, LastPickupTime = -100;
    bool LastHitHull = false;
    Vec3 LastHitFrom{0};
    std::vector<HitMark> Hits;
    float DeathTime = -1; ///< unscaled; below 0 while alive
    bool Spared = false;  ///< the level is won or left: nothing hurts any more in this life
    Event<> HullHit, Died, Revived;
    inline static Event<PlayerVitals&> DroneLost; ///< before `Died`: what it carried and how many are left changes first

    inline static bool Invincible = false; ///< for testing: only what ends a level for good kills

    bool Dead() const { return Hull <= 0; }
    float maxHull() const { return hullCapacity; }
    float HullShare() const { return Hull / std::max(hullCapacity, 1.0f); }
    float ShieldShare() const { return Shield / std::max(maxShield, 1.0f); }
    void TakeDamage(float amount, Vec3 from);
    void AddShield(float amount);
    void AddHull(float amount, bool playSound = true);
    void ResetVitals();
    void SetVitals(float hull, float shield);

protected:
    void Created() override;
    void Update() override;

private:
    void SetAlive(bool alive);
    void Shake(float amount);
    void Mark(Vec3 from, bool hull);
    void Die();

    bool regenerating = false;
};

} // namespace Korvane::Gameplay
