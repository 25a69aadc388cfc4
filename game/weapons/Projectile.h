#pragma once
#include "engine/core/Component.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "game/common/Korvane.h"
#include "game/voxels/VoxelWorld.h"
#include "game/weapons/Shot.h"

namespace Korvane::Weapons {

/// The common base of bolts and missiles: they fly until something is in the way, drones notice them pass, and the
/// weapon keeps them for the next shot. Those of other pilots are cosmetic: they carve this machine's level, but spare
/// its enemies and hurt nobody.
class Projectile : public Component {
public:
    bool Active() const { return active; } ///< in flight
    bool Cosmetic() const { return cosmetic; }
    /// Call it after firing: the shot passes through its own pilot's craft.
    void MakeCosmetic(SceneObject* from);
    void Cancel(); ///< ends the flight and nothing else

protected:
    void Launch(Vec3 position, Vec3 itsVelocity, float seconds);
    /// Moves on, at most to what is in the way.
    Hit Advance(float seconds);
    /// Carves by the rules for whose shot it is: the match hears of the pilot's own, another pilot's spares enemies.
    template <class Carve> auto Strike(Carve&& carve) const
    {
        if (cosmetic)
            return carve(Voxels::CarveRules{.spareEnemies = true});
        const OwnShot shot;
        return carve(Voxels::CarveRules{});
    }

    int mask = 0; ///< layers it meets
    Vec3 velocity{0}, spawnPos{0};
    float life = 0; ///< seconds left

private:
    bool active = false, cosmetic = false;
    Ref<SceneObject> shooter; ///< of a cosmetic one
};

} // namespace Korvane::Weapons
