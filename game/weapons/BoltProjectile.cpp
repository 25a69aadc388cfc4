/*
 * Flies plasma bolts that can be fired again and again: Create builds one switched off, Fire sends
 * it out, and Update moves it until it hits something or its life runs out. Arrive decides what a
 * hit does: a craft in a match just takes the damage, anything else gets the impact and then, if
 * it listens, the news of the shot. After that the bolt ends, or goes on once behind a thin wall.
 * All bolts share one count of lit ones, which TakeLight raises and Disabled lowers.
 */
#include "game/weapons/BoltProjectile.h"

#include "engine/core/Hooks.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/blast/IShotReceiver.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/MatchInfo.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/BeamVisual.h"
#include "game/fx/FxSystem.h"
#include "game/pilot/PilotTarget.h"
#include "game/power/FacilityEmergency.h"
#include "game/weapons/MatchHarm.h"

namespace Korvane::Weapons {

using FX::BeamVisual;
using Voxels::CarveRules;
using Voxels::VoxelWorld;

// The count belongs to all bolts together, so one left over from before would use up places among
// the 12 lights.
static const Hooks::Anew atLoad(BoltProjectile::ResetStatics);

// ---- Launch ---------------------------------------------------------------------------------------------------------

BoltProjectile& BoltProjectile::Create(SceneObject& parent, BoltProfile& profile, int hitMask)
{
    // Has to precede the copy of the profile below: the materials are made in the caller's
    // profile, and each bolt's copy then points to the same ones.
    profile.EnsureMaterials();
    SceneObject& object = SceneObject::Create(profile.heavy ? "Plasma Bolt" : "Pulse Bolt", parent);
    object.SetActive(false);
    auto& bolt = object.Add<BoltProjectile>();
    bolt.profile = profile;
    bolt.mask = hitMask;

    // The shares scale the profile's widths: a ribbon with a glow of 0.16 m and a share of 0.45 is
    // 0.072 m wide.
    const auto beam = [&](const char* name, float glowShare, float coreShare) {
        auto& made = BeamVisual::Create(object, name, profile.glowMat, profile.glowWidth * glowShare, profile.coreMat,
                                        profile.coreWidth * coreShare);
        made.FadeTail().Show(true); // as long as the bolt is active
        return Ref(made);
    };
    bolt.streak = beam("Streak", 1, 1);
    if (profile.twin)
        bolt.twin = beam("Twin Streak", 1, 1);
    if (profile.ribbon > 0)
        bolt.ribbon = beam("Ribbon", 0.45f, 0.35f);

    auto& light = object.Add<PointLight>();
    light.color = WeaponPalette::Light;
    light.SetEnabled(false);
    bolt.glowLight = light;
    return bolt;
}

void BoltProjectile::Fire(Vec3 position, Vec3 direction, float scale, bool pierces, bool emitLight, float lightScale)
{
    Cancel(); // gives its light back
    Launch(position, Normalised(direction) * profile.speed, profile.life);
    craterScale = scale;
    pierce = pierces;
    damage = MatchHarm::OfBolt(1, false);
    // With 12 bolts lit, the next one flies without a light. The Cancel above comes first so that
    // a lit bolt fired again frees its own place.
    if (emitLight && activeLights < MaxActiveLights)
        TakeLight(lightScale);
    // Without this the streak would lie where the last flight left it until the next update.
    PlaceStreak();
}

void BoltProjectile::TakeLight(float scale)
{
    const float boost = Facility::FacilityEmergency::BoltLightBoost();
    ++activeLights;
    lightOn = true;
    // The base is kept apart because Update flickers around it and overwrites the light's
    // intensity.
    baseLightIntensity = glowLight->intensity = boost * profile.lightIntensity * scale;
    glowLight->range = boost * profile.lightRange;
    glowLight->SetEnabled(true);
}

void BoltProjectile::Disabled()
{
    if (glowLight)
        glowLight->SetEnabled(false);
    // Takes off one if this bolt was lit, else nothing; clearing the flag keeps a second call from
    // counting it twice. The floor of 0 matters when ResetStatics has run while a bolt was still
    // lit.
    activeLights = std::max(activeLights - lightOn, 0);
    lightOn = false;
}

// ---- Flight ---------------------------------------------------------------------------------------------------------

void BoltProjectile::Update()
{
    if (!Active())
        return;
    life -= Time::Delta();
    // The hit is looked for before the end of life, so a bolt still strikes in its last frame.
    if (const Hit hit = Advance(Time::Delta()))
        return Arrive(hit);
    // Swings between 0.7 and 1 times the base. The start position shifts the phase, so bolts from
    // different places don't flicker in step.
    if (lightOn)
        glowLight->intensity = baseLightIntensity * (0.85f + 0.15f * std::sin(70 * Time::Now() + spawnPos.x));
    PlaceStreak();
    if (life <= 0)
        Cancel();
}

void BoltProjectile::PlaceStreak()
{
    const Vec3 head = Pose().Position(), way = Normalised(velocity);
    const float flown = glm::distance(head, spawnPos); // nothing reaches back past the muzzle
    // After 1 m of flight the streak is 1 m long; from 2.4 m on, with the default profile, it
    // keeps its full length.
    const Vec3 tail = head - way * std::min(profile.streakLength, flown);
    Vec3 side{0};
    if (twin) {
        // Nearly straight up or down, the cross product with Up would shrink towards nothing, so
        // Right takes its place. With a glow of 0.16 m the streaks lie 0.064 m to either side of
        // the path.
        side = Normalised(glm::cross(way, std::abs(way.y) < 0.9f ? Up : Right)) * (0.4f * profile.glowWidth);
        twin->Set(tail - side, head - side);
    }
    streak->Set(tail + side, head + side);
    if (ribbon)
        ribbon->Set(head - way * std::min(profile.ribbon, flown), head);
}

// ---- Hit ------------------------------------------------------------------------------------------------------------

void BoltProjectile::Arrive(const Hit& hit)
{
    if (StopsOnShip(hit))
        return Cancel();
    const Vec3 direction = Normalised(velocity);
    const Ref<SceneObject> struck = hit.collider->Object();
    // Measured before the impact, which carves into the very wall that is to be measured. Only
    // voxel walls can be pierced.
    const float exit = pierce && struck->GetInParents<VoxelWorld>() ? ExitDistance(hit.point, direction) : 0;
    // Looked up anew at each call, since what was struck may not outlive the impact.
    const auto receiver = [&] { return struck ? struck->GetInParents<IShotReceiver>() : nullptr; };
    Impact(hit, direction, receiver() != nullptr);
    if (IShotReceiver* answering = receiver()) // unless the impact has destroyed it
        answering->OnShot(hit.point, direction);

    // Covers a bolt that doesn't pierce as well as a wall that is too thick.
    if (exit <= 0)
        return Cancel();
    // One wall only. A bolt with a scale of 1 goes on with 0.7, and so does its damage.
    pierce = false;
    craterScale *= PierceScale;
    damage *= PierceScale;
    Pose().SetPosition(hit.point + direction * exit);
    PlaceStreak();
}

/// How far behind the hit a piercing bolt comes out again; 0 when the wall is too thick.
float BoltProjectile::ExitDistance(Vec3 point, Vec3 direction)
{
    constexpr float Reach = 2, MostSolid = 1.5f, Slack = 0.15f, Clear = 0.1f;
    std::vector<Vec2> stretches;
    VoxelWorld::MarchSolid(point, direction, Reach, MostSolid, stretches);
    if (stretches.empty())
        return Slack;
    // The first solid stretch counts, up to 1.15 m: one that ends at 0.8 m lets the bolt out at
    // 0.9 m, one that ends at 1.3 m gives 0 and stops it.
    return stretches.front().y <= PierceDepth + Slack ? stretches.front().y + Clear : 0;
}

void BoltProjectile::Impact(const Hit& hit, Vec3 direction, bool answers)
{
    if (profile.heavy) {
        const int carved = Strike([&](const CarveRules& rules) {
            return Blast::PlasmaHit(hit.point, hit.normal, profile.craterRadius, profile.debris, craterScale, rules);
        });
        KorvaneAudio::PlayAt(carved > 0 || answers ? SoundId::HeavyImpact : SoundId::IndestructibleHit, hit.point);
        return;
    }
    // Asked before the strike, as the struck object may be gone afterwards.
    const bool hard = !answers && !hit.collider->Object().GetInParents<VoxelWorld>();
    Strike([&](const CarveRules& rules) {
        Blast::Pulse(hit.point, hit.normal, profile.craterRadius, profile.debris, direction, rules);
    });
    if (hard)
        KorvaneAudio::PlayAt(SoundId::IndestructibleHit, hit.point, 0.65f);
}

/// In a match, other craft take a bolt without a crater; one that is only shown here leaves drones alone as well.
bool BoltProjectile::StopsOnShip(const Hit& hit)
{
    if (!MatchInfo::Current().active)
        return false;
    const SceneObject& struck = hit.collider->Object();
    auto* pilot = struck.GetInParents<Gameplay::PilotTarget>();
    // A hit counts as one on a craft if it has a pilot target, lies on the player's layer or, for
    // a bolt that is only shown, belongs to a drone.
    if (!pilot && struck.Layer() != KorvaneLayers::Player && !(Cosmetic() && struck.GetInParents<Gameplay::VoxelDroneAI>()))
        return false;
    // A bolt that is only shown still flashes and sounds below, but does no damage.
    if (pilot && !Cosmetic())
        pilot->TakeHit(Gameplay::HitKind::Bolt, damage, spawnPos);
    FX::FxSystem::Flash(hit.point, {.color = WeaponPalette::Light, .intensity = 12, .range = 6, .seconds = 0.12f});
    KorvaneAudio::PlayAt(SoundId::HeavyImpact, hit.point, 0.6f, 1.3f);
    return true;
}

} // namespace Korvane::Weapons
