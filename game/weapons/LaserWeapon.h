#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/Korvane.h"
#include "game/voxels/KorvaneLayers.h"
#include "game/weapons/Arsenal.h"
#include "game/weapons/BoltProfile.h"
#include "game/weapons/MissileProfile.h"

namespace Engine {
class Camera;
}
namespace Korvane::Gameplay {
class VoxelDroneAI;
}

namespace Korvane::Weapons {

class MissileProjectile;

/// All that the pilot shoots with. Stands on the cockpit's camera: reads the triggers, keeps mode and missiles, and sends
/// every shot from its muzzle to the point under the crosshair.
class LaserWeapon : public Component {
public:
    enum class Mode : int { PlasmaBlast = 1, CuttingBeam, Missiles };

    static constexpr int HitMask = KorvaneLayers::PlayerWeaponMask; ///< what the pilot's shots meet
    static constexpr int SeekerKind = 5;                            ///< beside the numbers of `MissileType`

    Mode mode = Mode::PlasmaBlast;
    int Missiles = 3;                                    ///< concussion missiles carried
    bool autoPrimary = false, autoSecondary = false;     ///< hold a trigger down

    bool Firing() const { return firing; }               ///< the primary trigger counts as pulled
    Weapons::Arsenal& Arsenal();                         ///< of the campaign run, else the weapon's own
    Gameplay::VoxelDroneAI* LockTarget() const;          ///< of the homing missile, or none

    Loot Equip(Loot loot) { return Arsenal().Add(loot); }
    void AddMissiles(int count) { Missiles += std::max(count, 0); }
    void SetMissilesAndMode(int count, int modeValue);
    void ResetState(); ///< as at the start of a life

    // Shots of other pilots: they carve this machine's level, spare its enemies and hurt nobody.
    void RemoteBolt(Vec3 muzzle, Vec3 direction, float craterScale, bool pierces, int level, SceneObject* shooter);
    MissileProjectile& RemoteMissile(int kind, Gameplay::VoxelDroneAI* target, SceneObject* shooter, Vec3 muzzle, Vec3 direction, Vec3 inheritVelocity);
    void RemoteRail(Vec3 muzzle, Vec3 direction);

private:
    bool firing = false;
};

} // namespace Korvane::Weapons
