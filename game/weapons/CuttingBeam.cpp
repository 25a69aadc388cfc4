/*
 * Cuts along the pilot's view while the trigger is held and draws the beam from the muzzle to
 * where the cut ends. Hold is meant for every frame: it warms the beam up, lets the permitted
 * depth grow, calls Bore whenever a tick is due and Show each time. Bore leaves its end point
 * behind, so the beam stays put between two ticks. Release has to follow, because it resets the
 * warmth, the depth and that end point for the next use.
 */
#include "game/weapons/CuttingBeam.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/blast/WeaponPalette.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/MatchInfo.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/weapons/Shot.h"

namespace Korvane::Weapons {

CuttingBeam& CuttingBeam::Create(SceneObject& parent) { return SceneObject::Create("Cutter", parent).Add<CuttingBeam>(); }

void CuttingBeam::Created()
{
    constexpr float Glow = 6, Core = 16;
    using WeaponPalette::Aura;
    visual =
        FX::BeamVisual::Create(Object(), "Cutting Beam", Aura, Glow, beamGlowWidth, WeaponPalette::Core, Core, beamCoreWidth);
    visual->AsOwnFire();
    hum = Object().Add<AudioSource>();
    hum->loop = true;
    hum->inRoom = false;
    impact = SceneObject::Create("Beam Impact Light", Object()).Add<PointLight>(WeaponPalette::Light, 0, 6.5f);
    impact->SetEnabled(false);
}

CuttingBeam::Power CuttingBeam::PowerOf(bool upgraded) const
{
    constexpr float CutterReach = 28, CutterBoreDepth = 6.5f, CutterTick = 0.032f, CutterRadius = 0.82f;
    if (!upgraded)
        return {beamRange, beamBoreDepth, beamTick, beamCutRadius};
    // Takes the better of both values, so an upgrade never weakens a beam whose own fields are set
    // higher. For the tick the smaller one is better: 0.032 instead of 0.04 seconds.
    return {std::max(beamRange, CutterReach), std::max(beamBoreDepth, CutterBoreDepth), std::min(beamTick, CutterTick),
            std::max(beamCutRadius, CutterRadius)};
}

Vec3 CuttingBeam::Hold(Vec3 muzzle, const Camera::Ray& view, bool upgraded, Vec3 shooter)
{
    constexpr float WarmUp = 10, FirstBite = 0.75f; // a second; metres
    // Zero warmth means that the beam was off, so the start sound and the loop begin only here and
    // not in each frame.
    if (beamWarm <= 0) {
        KorvaneAudio::Play2D(SoundId::CutterStart);
        KorvaneAudio::StartLoop(*hum, SoundId::CutterLoop);
    }
    const Power power = PowerOf(upgraded);
    beamWarm = MoveToward(beamWarm, 1, WarmUp * Time::Delta());
    // The depth begins at 0.75 m and grows by 18 m a second, so the usual 4 m are reached after
    // about 0.18 seconds. The beam warms up fully in 0.1.
    beamBoreProgress = MoveToward(std::max(beamBoreProgress, FirstBite), power.depth, beamBoreSpeed * Time::Delta());

    // Goes out from the eye and not from the muzzle, so the cut lands on what the pilot looks at.
    const Hit hit = Physics::Ray(view.origin, view.direction, power.reach, KorvaneLayers::PlayerWeaponMask);
    if (Time::Now() >= nextTick) {
        nextTick = Time::Now() + power.tick;
        Bore(muzzle, view, power, static_cast<bool>(hit), shooter);
    }
    // The end of the last cut has precedence, since the ray finds only the nearest surface. The
    // ray serves until the first cut, and its full reach if it hits nothing.
    const Vec3 end = hasBoreEnd ? lastBoreEnd : hit ? hit.point : view.origin + view.direction * power.reach;
    Show(muzzle, end, view, static_cast<bool>(hit));
    return end;
}

void CuttingBeam::Bore(Vec3 muzzle, const Camera::Ray& view, const Power& power, bool touches, Vec3 shooter)
{
    const OwnShot shot;
    const Blast::Bored bored =
        Blast::Bore(view.origin, view.direction, {power.reach, beamBoreProgress, power.radius, beamDebrisPerTick}, {});
    Fired(CutShot{muzzle, view.origin, view.direction, power.reach, beamBoreProgress, power.radius, bored.endPoint});
    lastBoreEnd = bored.endPoint;
    hasBoreEnd = true;
    if (bored.carved > 0)
        KorvaneAudio::PlayAt(SoundId::CutterCrackle, bored.firstEntry);
    else if (bored.hitNonCarvable)
        KorvaneAudio::PlayAt(SoundId::IndestructibleHit, bored.endPoint, 0.55f);
    // Cutting thin air draws no drones: either the ray of this frame or the cut itself must have
    // met something.
    if ((touches || bored.carved > 0) && MatchInfo::Current().RunsEnemies())
        Gameplay::VoxelDroneAI::HearSound(bored.endPoint, 28, shooter);
}

void CuttingBeam::Show(Vec3 muzzle, Vec3 end, const Camera::Ray& view, bool touches)
{
    Random& dice = EffectRandom();
    const float pulse = 1 + 0.15f * std::sin(53 * Time::Now()) + 0.1f * dice.Value();
    // The warmth is a factor here and in the volume below, so beam and sound swell together from
    // nothing.
    visual->SetWidthScale(pulse * beamWarm, beamGlowWidth, beamCoreWidth);
    visual->Set(muzzle, end);
    visual->Show(true);

    hum->volume = KorvaneAudio::Volume(SoundId::CutterLoop) * beamWarm * (touches ? 1 : 0.7f);
    // Slides by 2 a second, so the change from 0.95 to 1.06 takes about 0.055 seconds instead of
    // jumping.
    hum->pitch = MoveToward(hum->pitch, touches ? 1.06f : 0.95f, 2 * Time::Delta()); // it labours in rock

    impact->SetEnabled(touches || hasBoreEnd);
    // Set back a quarter of a metre towards the eye, so the light shines on the surface rather
    // than from within it.
    impact->Pose().SetPosition(end - view.direction * 0.25f);
    impact->intensity = (11 + 6 * dice.Value()) * Blast::NearGlow(end);
}

void CuttingBeam::Release()
{
    // Otherwise the next beam would point at the old hole until its first cut.
    hasBoreEnd = false;
    beamWarm = beamBoreProgress = 0;
    visual->Show(false);
    impact->SetEnabled(false);
    hum->Stop();
}

} // namespace Korvane::Weapons
