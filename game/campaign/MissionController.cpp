#include "game/campaign/MissionController.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/SignalLost.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/PlayerVitals.h"
#include "game/reactor/ReactorCore.h"
#include "game/sectors/TrailBeacon.h"

namespace Korvane::Gameplay {
namespace {

Ref<MissionController> current;

constexpr std::string_view AlarmMark = "escape"; // under this name the alarm holds a lamp

} // namespace

MissionController* MissionController::Current() { return current.Get(); }

void MissionController::Init(ReactorCore* reactorCore, ExitPortal* exitPortal, const std::vector<Ref<Light>>& lamps, int drones,
                             float escapeTime, std::string sectorName)
{
    reactor = reactorCore;
    portal = exitPortal;
    alarmLights = lamps;
    DronesTotal = drones;
    DronesDestroyed = std::clamp(UlmecEnemyFactory::PersistedKillsSkippedInBuild, 0, drones); // earlier in this run
    escapeSeconds = escapeTime;
    SectorName = std::move(sectorName);
    if (reactor)
        reactor->Destroyed.Add(*this, [this](ReactorCore&) { OnReactorDestroyed(); });
}

void MissionController::Enabled()
{
    current = this;
    VoxelDroneAI::Killed.Add(*this, [this](VoxelDroneAI&) { ++DronesDestroyed; });
    UlmecEnemyFactory::Reinforced.Add(*this, [this](VoxelDroneAI&) { AddDrones(1); });
}

void MissionController::Disabled()
{
    if (current == this)
        current = nullptr;
    VoxelDroneAI::Killed.Remove(*this);
    UlmecEnemyFactory::Reinforced.Remove(*this);
    Sandbox::TrailBeacon::Reverse = false;
    StopKlaxon();
    RestoreAmbient();
}

void MissionController::Started()
{
    startTime = Time::Now();
    Sandbox::TrailBeacon::Reverse = false;
    vitals = FindFirst<PlayerVitals>();
    if (vitals)
        vitals->Died.Add(*this, [this] { OnPlayerDied(); });
}

void MissionController::OnReactorDestroyed()
{
    if (!IsActive() || CurrentPhase != Phase::Breach)
        return;
    CurrentPhase = Phase::Escape;
    escapeDeadline = Time::Now() + escapeSeconds;
    if (portal)
        portal->Activate();
    Sandbox::TrailBeacon::Reverse = true;
    Shake(1.6f);
    ambient = Scenes::Around();
    ambientSaved = true;
    if (escapeSeconds > 0)
        klaxon = KorvaneAudio::AttachLoop(&Object(), SoundId::Alarm);
    if (klaxon)
        klaxon->inRoom = false;
    EscapeBegan();
}

void MissionController::Update()
{
    if (CurrentPhase != Phase::Escape)
        return;
    PulseAlarm();
    if (escapeSeconds <= 0)
        return;
    Rumble();
    const bool alive = vitals && !vitals->Dead();
    if (alive && portal && portal->Contains(vitals->Pose().Position()))
        return Finish(Phase::Complete, "");
    if (Time::Now() < escapeDeadline)
        return;
    Finish(Phase::Failed, "SIGNAL LOST");
    SignalLost::Begin(reactor ? reactor->Center() : Pose().Position());
    if (alive)
        vitals->TakeDamage(9999, vitals->Pose().Position());
}

void MissionController::PulseAlarm()
{
    const float pulse = 0.5f + 0.5f * std::sin(5.5f * Time::Now()), warmth = pulse * pulse;
    const Color alarm{1, 0.08f + 0.37f * warmth, 0.04f + 0.04f * warmth, 1};
    for (const auto& lamp : alarmLights)
        if (lamp)
            lamp->Override(AlarmMark, alarm, (0.5f + 0.9f * pulse) * std::max(lamp->intensity, 2.5f));
    Surroundings& around = Scenes::Around();
    const Color tint = alarm * (0.04f + 0.05f * pulse);
    around.sky = tint + ambient.sky * 0.3f;
    around.horizon = tint + ambient.horizon * 0.3f;
    around.ground = tint * 0.5f + ambient.ground * 0.3f;
}

/// The cave trembles, and heaves at times: harder and more often as the time runs out.
void MissionController::Rumble()
{
    const float gone = 1 - EscapeTimeLeft() / std::max(escapeSeconds, 1.0f);
    Shake(0.12f + 0.15f * gone);
    if (Time::Now() <= nextRumble)
        return;
    Shake(0.45f + 0.6f * gone);
    nextRumble = Time::Now() + (1 - 0.5f * gone) * EffectRandom().Range(2.5f, 5.0f);
}

void MissionController::Shake(float amount)
{
    if (auto* craft = vitals ? vitals->Object().Get<Flight::ShipFlightController>() : nullptr)
        craft->AddShake(amount);
}

void MissionController::OnPlayerDied()
{
    if (CurrentPhase == Phase::Breach || CurrentPhase == Phase::Escape)
        Finish(Phase::Failed, "HULL BREACHED");
}

void MissionController::Finish(Phase phase, const std::string& reason)
{
    CurrentPhase = phase;
    FailReason = reason;
    endTime = Time::Now();
    StopKlaxon();
    if (phase == Phase::Complete) {
        RestoreAmbient();
        if (vitals)
            vitals->Spared = true;
    }
    for (const auto& lamp : alarmLights) {
        if (!lamp)
            continue;
        if (phase == Phase::Complete)
            lamp->Release(AlarmMark);
        else
            lamp->Override(AlarmMark, {0.6f, 0.08f, 0.05f, 1}, lamp->intensity);
    }
}

void MissionController::StopKlaxon()
{
    if (klaxon)
        klaxon->Stop();
}

void MissionController::RestoreAmbient()
{
    if (!std::exchange(ambientSaved, false))
        return;
    Surroundings& around = Scenes::Around();
    around.sky = ambient.sky;
    around.horizon = ambient.horizon;
    around.ground = ambient.ground;
}

float MissionController::EscapeTimeLeft() const { return std::max(0.0f, escapeDeadline - Time::Now()); }

float MissionController::RunTime() const { return (IsOver() ? endTime : Time::Now()) - startTime; }

Vec3 MissionController::ObjectivePosition() const
{
    if (CurrentPhase == Phase::Breach && reactor)
        return reactor->Center();
    return portal ? portal->Pose().Position() : Zero;
}

std::string MissionController::ObjectiveName() const { return reactor ? reactor->Label() : "REACTOR CORE"; }

std::string MissionController::ObjectiveLabel() const
{
    switch (CurrentPhase) {
    case Phase::Breach: return ObjectiveName();
    case Phase::Escape: return "EXIT PORTAL";
    default: return "";
    }
}

} // namespace Korvane::Gameplay
