#include "game/weapons/LaserWeapon.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/common/MatchInfo.h"
#include "game/common/Sane.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/FxSystem.h"
#include "game/weapons/ArcCaster.h"
#include "game/weapons/BoltProjectile.h"
#include "game/weapons/CuttingBeam.h"
#include "game/weapons/GuidedMissileView.h"
#include "game/weapons/MatchHarm.h"
#include "game/weapons/MissileProjectile.h"
#include "game/weapons/RailDriver.h"

namespace Korvane::Weapons {

// ---- Aiming ---------------------------------------------------------------------------------------------------------

Camera* LaserWeapon::Eye() const
{
    Camera* own = Object().Get<Camera>();
    return own ? own : Camera::Main();
}

Camera::Ray LaserWeapon::View() const
{
    const Camera* eye = Eye();
    const Transform& from = eye ? eye->Pose() : Pose();
    return {from.Position(), from.Forward()};
}

/// The muzzle in the world, drawn back out of any wall that it pokes into.
Vec3 LaserWeapon::SafeMuzzle(Vec3 localMuzzle) const
{
    constexpr float FromWall = 0.05f;
    const Vec3 eye = Pose().Position(), muzzle = Pose().PointToWorld(localMuzzle);
    const Hit hit = Physics::Ray(eye, muzzle - eye, glm::distance(eye, muzzle), HitMask);
    return hit ? eye + Normalised(muzzle - eye) * std::max(hit.distance - FromWall, 0.0f) : muzzle;
}

/// What lies under the crosshair. Shots from either side meet there.
Vec3 LaserWeapon::AimPoint(Vec3 muzzle)
{
    constexpr float Sight = 500, IntoTheOpen = 200, PastMuzzle = 0.5f;
    const Camera::Ray view = View();
    const Hit hit = Physics::Ray(view.origin, view.direction, Sight, HitMask);
    const float least = glm::dot(muzzle - view.origin, view.direction) + PastMuzzle;
    return LastAimPoint = view.origin + view.direction * std::max(hit ? hit.distance : IntoTheOpen, least);
}

// ---- Firing ---------------------------------------------------------------------------------------------------------

void LaserWeapon::FireGuns()
{
    const GunType gun = Arsenal().Gun;
    const bool gunFires = Firing && mode == Mode::PlasmaBlast, beamFires = Firing && mode == Mode::CuttingBeam;
    if (gunFires && gun == GunType::Arc)
        HoldArc();
    else
        arc->Release();
    if (beamFires)
        HoldBeam();
    else
        beam->Release();

    if (gunFires && gun != GunType::Arc && Time::Now() >= nextFire) {
        const float interval = ShotInterval();
        // Steady over frames of any length, but a long frame is not followed by a burst.
        nextFire = (Time::Now() < nextFire + interval ? nextFire : Time::Now()) + interval;
        gun == GunType::Rail ? FireRail() : FirePlasma();
    }
    const bool launches = secondary || (Firing && mode == Mode::Missiles);
    if (launches && Time::Now() >= nextMissile && IsActive()) { // the gun's own shot may have killed the pilot
        nextMissile = Time::Now() + missileInterval;
        FireMissile();
    }
}

float LaserWeapon::ShotInterval()
{
    const Weapons::Arsenal& owned = Arsenal();
    if (owned.Gun == GunType::Rail)
        return RailDriver::Interval;
    return plasma[owned.PlasmaLevel - 1].profile.fireInterval * (owned.Quad ? QuadInterval : 1);
}

void LaserWeapon::HoldArc()
{
    const Vec3 muzzle = SafeMuzzle(rightMuzzle);
    arc->Hold(muzzle, Pose().Forward(), AimPoint(muzzle), Pose().Position());
}

void LaserWeapon::HoldBeam()
{
    const Vec3 muzzle = SafeMuzzle(rightMuzzle);
    LastAimPoint = beam->Hold(muzzle, View(), Arsenal().Cutter, Pose().Position());
    FlashMuzzle(muzzle, 2.5f, 0.15f);
}

void LaserWeapon::FirePlasma()
{
    constexpr Vec3 Lower{0, -0.22f, 0}; // the second pair of barrels
    const int level = Arsenal().PlasmaLevel;
    const bool quad = Arsenal().Quad;
    if (quad) {
        FireBolt(leftMuzzle, {.craterScale = QuadCrater, .lightScale = 1.3f});
        for (const Vec3 muzzle : {rightMuzzle, leftMuzzle + Lower, rightMuzzle + Lower})
            FireBolt(muzzle, {.craterScale = QuadCrater, .lightScale = 0});
    } else {
        FireBolt(leftNext ? leftMuzzle : rightMuzzle, {});
        leftNext = !leftNext;
    }
    ++ShotsFiredCount;
    KorvaneAudio::Play2D(SoundId::HeavyFire, 0, 1, 1 - 0.08f * (level - 1));
    MakeNoise(SafeMuzzle(leftMuzzle), quad ? 36 : 32);
}

void LaserWeapon::FireBolt(Vec3 localMuzzle, Volley volley)
{
    const Weapons::Arsenal& owned = Arsenal();
    const Vec3 muzzle = SafeMuzzle(localMuzzle), direction = Normalised(AimPoint(muzzle) - muzzle);
    BoltProjectile& bolt = plasma[owned.PlasmaLevel - 1].Next(*effects, HitMask);
    bolt.Fire(muzzle, direction, volley.craterScale, owned.Piercing, volley.lightScale > 0,
              volley.lightScale * Blast::NearGlow(LastAimPoint));
    bolt.SetDamage(MatchHarm::OfBolt(owned.PlasmaLevel, owned.Quad));
    Fired(BoltShot{muzzle, direction, volley.craterScale, owned.Piercing, owned.PlasmaLevel});
    FlashMuzzle(muzzle, 7, 0.3f);
}

void LaserWeapon::FireRail()
{
    const Vec3 muzzle = SafeMuzzle(rightMuzzle), direction = Normalised(AimPoint(muzzle) - muzzle);
    {
        const OwnShot shot;
        const Vec3 end = rail->Fire(muzzle, direction, Pose().Position());
        Fired(RailShot{muzzle, direction, end});
    }
    ++ShotsFiredCount;
    FlashMuzzle(muzzle, 14, 1);
    MakeNoise(muzzle, 44);
}

void LaserWeapon::FireMissile()
{
    const MissileType type = Arsenal().Missile;
    const bool loaded = type == MissileType::Concussion ? Missiles > 0 : Arsenal().Take(type);
    if (!loaded)
        return KorvaneAudio::Play2D(SoundId::HeadlightOff, 0, 0.6f);
    if (type == MissileType::Concussion)
        --Missiles;
    ++MissilesFiredCount;
    LastMissileTime = Time::Now();

    const Vec3 muzzle = SafeMuzzle(missileMuzzle), direction = Normalised(AimPoint(muzzle) - muzzle);
    const Vec3 inherited = ship ? ship->Velocity() : Zero;
    Gameplay::VoxelDroneAI* target = type == MissileType::Homing ? LockTarget() : nullptr;
    MissileProjectile& shot = LaunchOwn(static_cast<int>(type), target, muzzle, direction, inherited);
    if (type == MissileType::Cluster)
        shot.Burst = [self = Ref(this)](Vec3 point, Vec3 normal) {
            if (self)
                self->BurstCluster(point, normal);
        };
    if (type == MissileType::Guided)
        if (Camera* eye = Eye())
            GuidedMissileView::Begin(shot, *eye);

    FlashMuzzle(muzzle, 8, 0.7f);
    FX::FxSystem::Flash(muzzle, {.color = missile.exhaustColor, .intensity = 10, .range = 5, .seconds = 0.15f});
    KorvaneAudio::Play2D(SoundId::MissileLaunch);
    MakeNoise(muzzle, 36);
}

MissileProjectile& LaserWeapon::Launch(const MissileShot& shot)
{
    MissileProjectile& launched = missileTypes[shot.kind].Next(*effects, HitMask);
    launched.Fire(shot.target, shot.muzzle, shot.direction, shot.inherited);
    launched.NetSeq = shot.number;
    return launched;
}

MissileProjectile& LaserWeapon::LaunchOwn(int kind, Gameplay::VoxelDroneAI* target, Vec3 from, Vec3 direction, Vec3 inherited)
{
    const MissileShot shot{++missileNumber, kind, target, from, direction, inherited};
    MissileProjectile& launched = Launch(shot);
    Fired(shot);
    return launched;
}

void LaserWeapon::FlashMuzzle(Vec3 muzzle, float intensity, float kick)
{
    if (ship)
        ship->AddShake(kick);
    muzzleLight->Pose().SetPosition(muzzle);
    muzzleLight->intensity = intensity * Blast::NearGlow(LastAimPoint);
    muzzleLight->SetEnabled(true);
}

void LaserWeapon::DimMuzzle()
{
    constexpr float Fade = 60; // a second
    muzzleLight->intensity = MoveToward(muzzleLight->intensity, 0, Fade * Time::Delta());
    if (muzzleLight->intensity <= 0.01f)
        muzzleLight->SetEnabled(false);
}

void LaserWeapon::MakeNoise(Vec3 muzzle, float radius) const
{
    if (MatchInfo::Current().RunsEnemies())
        Gameplay::VoxelDroneAI::HearSound(muzzle, radius, Pose().Position());
}

// ---- Other pilots' shots --------------------------------------------------------------------------------------------

void LaserWeapon::RemoteBolt(const BoltShot& shot, SceneObject* shooter)
{
    // A peer may send anything, and a crater as large as the level would hang every machine of the match.
    if (!IsSane(shot.muzzle) || !IsSane(shot.direction) || !IsSane(shot.craterScale))
        return;
    BoltProjectile& bolt = remotePlasma[std::clamp(shot.level, 1, Weapons::Arsenal::MaxPlasma) - 1].Next(*effects, HitMask);
    bolt.Fire(shot.muzzle, shot.direction, Clamp01(shot.craterScale), shot.pierces, true, 0.8f);
    bolt.MakeCosmetic(shooter);
}

MissileProjectile* LaserWeapon::RemoteMissile(MissileShot shot, SceneObject* shooter)
{
    if (!IsSane(shot.muzzle) || !IsSane(shot.direction) || !IsSane(shot.inherited))
        return nullptr;
    if (shot.kind != SeekerKind)
        shot.kind = std::clamp(shot.kind, 0, Weapons::Arsenal::MissileTypes - 1);
    MissileProjectile& launched = Launch(shot);
    launched.MakeCosmetic(shooter);
    FX::FxSystem::Flash(shot.muzzle, {.color = missile.exhaustColor, .intensity = 10, .range = 5, .seconds = 0.15f});
    return &launched;
}

void LaserWeapon::RemoteRail(const RailShot& shot)
{
    if (IsSane(shot.muzzle) && IsSane(shot.direction))
        remoteRail->Replay(shot.muzzle, shot.direction);
}

} // namespace Korvane::Weapons
