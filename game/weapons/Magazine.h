#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Weapons {

/// Projectiles of one kind, which fly again and again: a new one is made only while all others are in the air.
template <class Projectile, class Profile> class Magazine {
public:
    Profile profile;

    Projectile& Next(SceneObject& parent, int hitMask)
    {
        for (const Ref<Projectile>& shot : shots)
            if (shot && !shot->Active())
                return *shot;
        shots.push_back(Projectile::Create(parent, profile, hitMask));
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
