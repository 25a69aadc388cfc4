#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

#include <algorithm>
#include <vector>

namespace Korvane::Weapons {

/// Projectiles of one kind, which fly again and again: a new one is made only while all others are in the air.
template <class Projectile, class Profile> class Magazine {
public:
    Profile profile;

    Projectile& Next(SceneObject& parent, int hitMask)
    {
        constexpr size_t Most = 1000; // three partners fire no faster, but a stranger's machine may say anything
        for (const Ref<Projectile>& shot : shots)
            if (shot && !shot->Active())
                return *shot;
        if (shots.size() < Most) {
            shots.push_back(Projectile::Create(parent, profile, hitMask));
        } else {
            std::ranges::rotate(shots, shots.begin() + 1);
            shots.back()->Cancel();
        }
        return *shots.back();
    }
    void CancelAll()
    {
        for (const Ref<Projectile>& shot : shots)
            if (shot)
                shot->Cancel();
    }

private:
    std::vector<Ref<Projectile>> shots;
};

} // namespace Korvane::Weapons
