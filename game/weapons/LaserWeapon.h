#pragma once
#include "engine/core/Component.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/blast/MissileProfile.h"
#include "game/common/Korvane.h"
#include "game/common/KorvaneLayers.h"
#include "game/pilot/Arsenal.h"
#include "game/pilot/IArmament.h"
#include "game/weapons/BoltProfile.h"
#include "game/weapons/Magazine.h"
#include "game/weapons/WeaponProfiles.h"

#include <array>

namespace Korvane::Flight {
class ShipFlightController;
}
namespace Korvane::Gameplay {
class VoxelDroneAI;
}

namespace Korvane::Weapons {

class ArcCaster;
class BoltProjectile;
class CuttingBeam;
class MissileProjectile;
class RailDriver;
struct BoltShot;
struct MissileShot;
struct RailShot;

/// All that the pilot shoots with. Stands on the cockpit's camera: reads the triggers, keeps mode and missiles, and sends
/// every shot from its muzzle to the point under the crosshair. Firing is in LaserWeaponShots.cpp, the choice of targets
/// for missiles in LaserWeaponTargets.cpp.
class LaserWeapon : public Component, public Gameplay::IArmament {
public:
    enum class Mode : int { PlasmaBlast = 1, CuttingBeam, Missiles };

    static constexpr int HitMask = KorvaneLayers::PlayerWeaponMask; ///< what the pilot's shots meet
    static constexpr int SeekerKind = 5; ///< what a cluster missile releases; beside the numbers of `MissileType`
    static constexpr int ClusterSeekers = 5;
    static constexpr float LockCone = 25, LockRange = 90;           ///< degrees to each side, metres
    static constexpr float QuadCrater = 0.78f, QuadInterval = 0.9f; ///< four weaker bolts, a little more often

    Mode mode = Mode::PlasmaBlast;
    BoltProfile heavyBolt = FirstPlasma(); ///< of plasma level 1; the others derive from it
    MissileProfile missile;                ///< the concussion missile; the others derive from it
    int startMissiles = 3, fullRack = 10;
    float missileInterval = 0.6f;      ///< seconds between two launches
    float missileRechargeSeconds = 12; ///< 0: they don't come back by themselves
    int missileRechargeCap = 5;        ///< up to so many come back
    Vec3 leftMuzzle{-0.5f, -0.14f, 0.62f}, rightMuzzle{0.5f, -0.14f, 0.62f}, missileMuzzle{0, -0.42f, 0.65f};
    bool autoPrimary = false, autoSecondary = false; ///< hold a trigger down

    int Missiles = 0;    ///< concussion missiles carried
    bool Firing = false; ///< the primary trigger counts as pulled in this frame
    float LastMissileTime = -10, LastMissileRechargeTime = -10;
    int ShotsFiredCount = 0, MissilesFiredCount = 0;
    Vec3 LastAimPoint{0};

    Weapons::Arsenal& Arsenal(); ///< of the campaign run, else the weapon's own
    CuttingBeam& Beam() const { return *beam; }
    bool BeamActive() const { return IsActive() && mode == Mode::CuttingBeam && Firing; }
    float MissileRechargeFraction() const { return missileRecharge; }
    Gameplay::VoxelDroneAI* LockTarget() const { return lockTarget.Get(); } ///< of the homing missile, or none

    Loot Equip(Loot loot) { return Arsenal().Add(loot); }
    void AddMissiles(int count) { Missiles += std::max(count, 0); }
    void Arm(bool on) override { SetEnabled(on); }
    int MissileCount() const override { return Missiles; }
    int ModeNumber() const override { return static_cast<int>(mode); }
    void SetMissilesAndMode(int count, int modeNumber) override;
    void ResetState(); ///< as at the start of a life

    // Shots of other pilots: they carve this machine's level, spare its enemies and hurt nobody. Broken data fires nothing.
    void RemoteBolt(const BoltShot& shot, SceneObject* shooter);
    MissileProjectile* RemoteMissile(MissileShot shot, SceneObject* shooter);
    void RemoteRail(const RailShot& shot);

    /// The drone that a homing missile would lock on to, seen from there; or the nearest visible one in a cone.
    static Gameplay::VoxelDroneAI* FindLock(Vec3 origin, Vec3 aim);
    static Gameplay::VoxelDroneAI* Nearest(Vec3 origin, Vec3 aim, float cone, float range);

protected:
    void Created() override;
    void Started() override;
    void Update() override;
    void Disabled() override;
    void Destroyed() override;

private:
    /// Several bolts that fly side by side share their crater and their light.
    struct Volley {
        float craterScale = 1, lightScale = 1; ///< of one bolt; without light at 0
    };
    // Selection and triggers
    void ReadSelection();
    void Select(Mode wanted);
    void CycleWheel(int direction);
    void GrantFullArsenal();
    void ReadTriggers();
    void RechargeMissiles();
    // Shots
    Camera* Eye() const;
    Camera::Ray View() const;
    Vec3 SafeMuzzle(Vec3 local) const;
    Vec3 AimPoint(Vec3 muzzle);
    void HoldFire();
    void FireGuns();
    float ShotInterval();
    void HoldArc();
    void HoldBeam();
    void FirePlasma();
    void FireBolt(Vec3 localMuzzle, Volley volley);
    void FireRail();
    void FireMissile();
    MissileProjectile& Launch(const MissileShot& shot);
    MissileProjectile& LaunchOwn(int kind, Gameplay::VoxelDroneAI* target, Vec3 from, Vec3 direction, Vec3 inherited);
    void FlashMuzzle(Vec3 muzzle, float intensity, float kick);
    void DimMuzzle();
    void MakeNoise(Vec3 muzzle, float radius) const;
    // Targets
    void UpdateLock();
    void BurstCluster(Vec3 point, Vec3 normal);

    Weapons::Arsenal local;
    std::array<Magazine<BoltProjectile, BoltProfile>, Weapons::Arsenal::MaxPlasma> plasma, remotePlasma;
    std::array<Magazine<MissileProjectile, MissileProfile>, SeekerKind + 1> missileTypes;
    Ref<RailDriver> rail, remoteRail;
    Ref<ArcCaster> arc;
    Ref<CuttingBeam> beam;
    Ref<SceneObject> effects; ///< what is in the air doesn't move with the craft
    Ref<PointLight> muzzleLight;
    Ref<Flight::ShipFlightController> ship;
    Ref<Gameplay::VoxelDroneAI> lockTarget;

    uint16_t missileNumber = 0; ///< of the last one launched
    float nextFire = 0, nextMissile = 0;
    float missileRecharge = 0; ///< 0..1
    bool leftNext = false;     ///< barrels take turns
    bool secondary = false;
    bool waitRelease = false; ///< triggers do nothing until both were let go
};

} // namespace Korvane::Weapons
