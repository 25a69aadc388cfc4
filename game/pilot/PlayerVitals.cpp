#include "game/pilot/PlayerVitals.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/MatchInfo.h"
#include "game/flight/ShipFlightController.h"
#include "game/flight/ShipTrail.h"
#include "game/fx/FxSystem.h"
#include "game/pilot/IArmament.h"

namespace Korvane::Gameplay {
namespace {

constexpr float FinalDamage = 5000; ///< so much is no hit, but the end: it passes through invincibility
constexpr float PelletVolume = 0.21f;

} // namespace

void PlayerVitals::Created()
{
    Object().GetOrAdd<ShipTrail>();
    ResetVitals();
}

void PlayerVitals::ResetVitals()
{
    Hits.clear();
    SetVitals(hullCapacity, maxShield);
}

void PlayerVitals::SetVitals(float hull, float shield)
{
    Hull = std::clamp(hull, 1.0f, hullCapacity);
    Shield = std::clamp(shield, 0.0f, maxShield);
    LastHitTime = LastPickupTime = -100;
    DeathTime = -1;
    Spared = false;
    SetAlive(true);
    Revived();
}

void PlayerVitals::TakeDamage(float amount, Vec3 from)
{
    if (!(amount > 0) || Dead())
        return;
    if (Invincible && amount < FinalDamage) {
        LastHitTime = Time::Now();
        LastHitFrom = from;
        LastHitHull = false;
        return Mark(from, false);
    }
    if (Spared)
        return;
    const float absorbed = std::min(Shield, amount), rest = amount - absorbed;
    Shield -= absorbed;
    Hull = std::max(0.0f, Hull - rest);
    LastHitTime = Time::Now();
    LastHitFrom = from;
    LastHitHull = rest > 0;
    if (LastHitHull)
        HullHit();
    Mark(from, LastHitHull);
    Shake(LastHitHull ? 0.7f : 0.3f);
    KorvaneAudio::Play2D(LastHitHull ? SoundId::HullHit : SoundId::ShieldHit);
    if (Dead())
        Die();
}

void PlayerVitals::Mark(Vec3 from, bool hull)
{
    HitMarks::Add(Hits, Pose().DirectionToLocal(from - Pose().Position()), hull, Time::Now());
}

void PlayerVitals::Die()
{
    DeathTime = Time::Unscaled();
    SetAlive(false);
    DroneLost(*this);
    FX::FxSystem::Flash(Pose().Position(), {.color = {1, 0.4f, 0.15f, 1}, .intensity = 30, .range = 10, .seconds = 0.6f});
    FX::FxSystem::Sparks(Pose().Position(), Up, {.count = 120, .color = {1, 0.5f, 0.2f, 1}, .speed = {3, 14}, .spread = 1.6f});
    Shake(1.5f);
    KorvaneAudio::Play2D(SoundId::ShipDestroyed);
    KorvaneAudio::Play2D(SoundId::StaticBurst);
    Died();
}

void PlayerVitals::AddShield(float amount)
{
    if (Dead())
        return;
    Shield = std::min(maxShield, Shield + amount);
    LastPickupTime = Time::Now();
    KorvaneAudio::Play2D(SoundId::ShieldRegen, 0, PelletVolume / KorvaneAudio::Volume(SoundId::ShieldRegen));
}

void PlayerVitals::AddHull(float amount, bool playSound)
{
    if (!(amount > 0) || Dead())
        return;
    if (Hull < hullCapacity)
        HitMarks::Repair(Hits, amount / (hullCapacity - Hull));
    Hull = std::min(hullCapacity, Hull + amount);
    LastPickupTime = Time::Now();
    if (playSound)
        KorvaneAudio::Play2D(SoundId::ShieldPickup);
}

void PlayerVitals::Update()
{
    constexpr float WorthHearing = 10;
    if (Input::Pressed(Key::F9) && !MatchInfo::Current().active) {
        Invincible = !Invincible;
        KorvaneAudio::Play2D(Invincible ? SoundId::ShieldPickup : SoundId::ShieldHit);
    }
    const bool mends = !Dead() && Time::Now() > LastHitTime + regenDelay && Shield < maxShield;
    if (mends && !regenerating && maxShield - Shield > WorthHearing)
        KorvaneAudio::Play2D(SoundId::ShieldRegen);
    regenerating = mends;
    if (mends)
        Shield = std::min(maxShield, Shield + regenRate * Time::Delta());
}

void PlayerVitals::Shake(float amount)
{
    if (auto* craft = Object().Get<Flight::ShipFlightController>())
        craft->AddShake(amount);
}

void PlayerVitals::SetAlive(bool alive)
{
    if (auto* craft = Object().Get<Flight::ShipFlightController>())
        craft->controlsEnabled = alive;
    for (auto* weapon : Object().AllInChildren<IArmament>(true))
        weapon->Arm(alive);
}

} // namespace Korvane::Gameplay
