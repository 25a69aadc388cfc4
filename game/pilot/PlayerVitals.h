#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Gameplay {

/// Where a hit came from, in the craft's own directions.
struct HitMark {
    Vec3 dir{0};
    bool hull = false;
    float time = 0;
};

/// The pilot's shield and hull: takes all damage, mends the shield, and ends the craft when the hull is gone.
class PlayerVitals : public Component {
public:
    float maxShield = 100, hullCapacity = 270;
    float regenDelay = 4, regenRate = 12;

    float Shield = 100, Hull = 270;
    float LastHitTime = -100;
    bool LastHitHull = false;
    Vec3 LastHitFrom{0};
    std::vector<HitMark> Hits;
    float DeathTime = -1; ///< unscaled; below 0 while alive
    bool Spared = false;  ///< the level is won: nothing hurts any more in this life
    Event<> HullHit, Died, Revived;

    bool Dead() const { return Hull <= 0; }
    void TakeDamage(float amount, Vec3 from);
    void AddShield(float amount);
    void AddHull(float amount);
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
};

} // namespace Korvane::Gameplay
