#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/MovingBody.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/MatchInfo.h"
#include "game/enemies/EnemyBolt.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/FxSystem.h"
#include "game/hazards/PowerTargets.h"
#include "game/pilot/Difficulty.h"
#include "game/pilot/PilotTarget.h"
#include "game/run/CampaignRunState.h"

// When a drone fires, from which barrels, and where to.
namespace Korvane::Gameplay {
namespace {

constexpr float FireRateScale = 0.46666667f;    ///< of the intervals that drones are built with
constexpr float AimGate = 28, SlowAimGate = 34; ///< degrees off its nose; the heavy ones turn slowly
constexpr float LeastFan = 2.2f;                ///< degrees between the barrels of a volley

/// A bolt's way: `aim` turned a little down and to the side.
Vec3 Astray(Vec3 aim, float pitch, float yaw)
{
    return LookRotation(aim) * (AngleAxis(pitch, Right) * (AngleAxis(yaw, Up) * Forward));
}

void ShowMuzzleFire(Vec3 muzzle, Vec3 way, float ferocity)
{
    const float fury = Clamp01(ferocity);
    const Color color = ferocity < 0.85f ? Color{1, 0.35f, 0.12f, 1} : Color{1, 0.2f, 0.55f, 1};
    FX::FxSystem::Flash(muzzle, {.color = color, .intensity = 3.5f + 6.5f * fury, .range = 2.2f + 4.3f * fury, .seconds = 0.07f});
    FX::FxSystem::Sparks(
        muzzle, way,
        {.count = Round(2 + 8 * fury), .color = color, .speed = {2.5f, 7}, .spread = 0.35f, .size = 0.7f, .life = 0.35f});
}

} // namespace

float VoxelDroneAI::SectorFireRate(int sector) { return sector >= 3 ? 1.196f : sector == 2 ? 1.15f : 1; }

float VoxelDroneAI::NextShotDue(float due, float now, float wait, float rate, float step)
{
    return (now - due < step ? due : now) + std::ceil(wait / step - 0.001f) * step / rate;
}

bool VoxelDroneAI::MayFire(Vec3 c, Vec3 dir, const Threat& threat) const
{
    return threat.distance <= fireRange && ShotDue(nextShot, Time::Now()) &&
           Angle(dir, -Pose().Forward()) <= (style == CombatStyle::Juggernaut ? SlowAimGate : AimGate) &&
           HasLineOfSight(c, threat.at, 0.08f);
}

void VoxelDroneAI::UpdateWeapons(Vec3 c, Vec3 dir, const Threat& threat)
{
    if (!MayFire(c, dir, threat))
        return;
    const float speed = Difficulty::EnemyBoltSpeed(boltSpeed), fury = Clamp01(laserFerocity);
    const Vec3 pilotVelocity = prey ? prey->Velocity() : playerBody ? playerBody->Velocity() : Zero;
    const Vec3 aim = threat.at + pilotVelocity * (threat.distance / speed * lead);
    const auto power = MatchInfo::Current().active ? std::nullopt : PowerTargets::Near(*player);
    const int barrels = std::max(1, volleyBarrels);
    const float fan = barrels >= 3 ? std::max(0.65f * spread, LeastFan) : 0;

    Vec3 lastMuzzle{0};
    int fired = 0;
    for (int i = 0; i < barrels; ++i) {
        const Vec3 muzzle = NextMuzzle(c, dir, threat.distance);
        if (Physics::Line(muzzle, threat.at, KorvaneLayers::WallMask))
            continue;
        const bool strikesPower = power && PowerTargets::Clear(muzzle, *power, &Object());
        const Vec3 target = strikesPower ? power->aim : aim;
        const float care = strikesPower ? 0.2f : 1; // what stands still is easier to hit
        const Vec3 way = glm::distance(target, muzzle) < 0.01f ? dir : target - muzzle;
        const Vec2 scatter = EffectRandom().InUnitCircle() * spread * care;
        const float aside = (static_cast<float>(i) - static_cast<float>(barrels - 1) / 2) * fan * care;
        const Vec3 bolt = Astray(way, scatter.x, scatter.y + aside);
        EnemyBolt::Fire(muzzle, bolt, speed, damage, &Object(), laserFerocity, true);
        ShowMuzzleFire(muzzle, bolt, laserFerocity);
        lastMuzzle = muzzle;
        ++fired;
    }
    if (fired == 0)
        return; // tried again in the next step
    KorvaneAudio::PlayAt(SoundId::DroneShot, lastMuzzle, 0.76f + 0.54f * fury, 1.22f - 0.58f * fury);
    ScheduleNextShot();
}

/// The barrels take turns. One that reaches into a wall, or past the pilot, is drawn back to the body.
Vec3 VoxelDroneAI::NextMuzzle(Vec3 c, Vec3 dir, float distToPlayer)
{
    if (localMuzzles.empty())
        return c + dir * std::min(bodyRadius + 0.35f, 0.5f * distToPlayer);
    const size_t barrel = static_cast<size_t>(muzzleCursor++) % localMuzzles.size();
    const Vec3 arm = Pose().PointToWorld(centerLocal + localMuzzles[barrel]) - c;
    const float length = glm::length(arm);
    if (length <= 0.05f)
        return c + arm;
    const Vec3 way = arm / length;
    const float reach = std::min(length, 0.55f * distToPlayer);
    const Hit wall = Physics::SphereCast(c, 0.12f, way, reach, Walls(true));
    return c + way * (wall ? std::max(wall.distance - 0.22f, 0.1f) : reach);
}

void VoxelDroneAI::ScheduleNextShot()
{
    if (burstLeft <= 0)
        burstLeft = burstCount;
    float wait = burstInterval;
    if (--burstLeft <= 0) {
        wait = EffectRandom().Range(burstCooldown.x, burstCooldown.y);
        if (style == CombatStyle::Sneaky)
            flankSign = -flankSign;
    }
    nextShot = NextShotDue(nextShot, Time::Now(), wait / FireRateScale, SectorFireRate(CampaignRunState::PlayingSector()),
                           Time::FixedStep);
}

} // namespace Korvane::Gameplay
