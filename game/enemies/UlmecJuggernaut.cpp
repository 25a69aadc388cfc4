#include "game/enemies/UlmecJuggernaut.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Notices.h"
#include "game/enemies/StandingSolids.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipTrail.h"
#include "game/fx/FxSystem.h"
#include "game/pilot/PlayerVitals.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

constexpr float ThinkSeconds = 0.4f;

void Growl(Vec3 at, float pitch) { KorvaneAudio::PlayAtGain(SoundId::HiveSquelch, at, 2, pitch); }

} // namespace

UlmecJuggernaut::UlmecJuggernaut() : UlmecBoss({.label = "ULMEC JUGGERNAUT", .barRange = 95}) {}

void UlmecJuggernaut::Enabled()
{
    Alive.push_back(this);
    UlmecBoss::Enabled();
}

void UlmecJuggernaut::Disabled()
{
    std::erase(Alive, this);
    UlmecBoss::Disabled();
}

void UlmecJuggernaut::Started()
{
    UlmecBoss::Started();
    if (!ai)
        return;
    ai->hasRoute = true;
    ai->routeTarget = stuckFrom = ai->Center();
    stuckSince = Time::Now();
    nextWarp = Time::Now() + 8;
}

bool UlmecJuggernaut::HidesBar() const { return ai->Current() != VoxelDroneAI::State::Combat; }

void UlmecJuggernaut::Update()
{
    if (!Lives() || warping || Time::Now() < nextThink)
        return;
    nextThink = Time::Now() + ThinkSeconds;
    const auto* pilot = Pilot();
    if (!pilot || pilot->Dead())
        return;
    if (!trail)
        trail = pilot->Object().Get<ShipTrail>();
    Think(pilot->Pose().Position());
}

void UlmecJuggernaut::Think(Vec3 pilot)
{
    constexpr float DoorReach = 12, Moved = 2, WorthAGate = 30, AtItsGoal = 12;
    const float now = Time::Now();
    const Vec3 c = ai->Center();
    ForcesDoors(c, DoorReach);

    const bool fight = ai->IsAlerted() || VoxelDroneAI::AnyInCombat();
    const Vec3 goal = fight ? pilot : RoamGoal(c, pilot);
    ai->routeTarget = NextWaypoint(c, goal, fight);
    ai->hasRoute = true;
    if (fight && !ai->IsAlerted())
        ai->Alert(pilot, false);

    if (glm::distance(c, stuckFrom) > Moved) {
        stuckFrom = c;
        stuckSince = now;
    }
    UlmecSpawnerBeacon* camped = CampedBeacon(pilot);
    campSeconds = camped ? campSeconds + ThinkSeconds : 0;
    if (now < nextWarp)
        return;

    const float distance = glm::distance(c, goal);
    const bool inCombat = ai->Current() == VoxelDroneAI::State::Combat;
    if (camped && distance > WorthAGate && campSeconds >= CampSeconds) {
        campSeconds = 0;
        Run(Warp(camped));
    } else if (!inCombat && ((now - stuckSince > StuckSeconds && distance > AtItsGoal) || (fight && distance > WarpWhenFar))) {
        TryWarp(goal, fight, pilot);
    }
}

UlmecSpawnerBeacon* UlmecJuggernaut::CampedBeacon(Vec3 pilot)
{
    for (const auto& beacon : UlmecSpawnerBeacon::All)
        if (beacon && beacon->CanPortal() && glm::distance(beacon->Face(), pilot) <= CampRange)
            return beacon.Get();
    return nullptr;
}

Vec3 UlmecJuggernaut::RoamGoal(Vec3 c, Vec3 pilot)
{
    constexpr float Arrived = 8, FarEnough = 20, Before = 4;
    if (!roamTo || !roamTo->CanPortal() || Time::Now() > nextRoamPick || glm::distance(roamTo->Face(), c) < Arrived) {
        nextRoamPick = Time::Now() + EffectRandom().Range(18.0f, 30.0f);
        std::vector<UlmecSpawnerBeacon*> far;
        for (const auto& beacon : UlmecSpawnerBeacon::All)
            if (beacon && beacon->CanPortal() && glm::distance(beacon->Face(), c) > FarEnough)
                far.push_back(beacon.Get());
        roamTo = far.empty() ? nullptr : far[static_cast<size_t>(EffectRandom().Range(0, static_cast<int>(far.size())))];
    }
    return roamTo ? roamTo->Face() + roamTo->OutDir() * Before : pilot;
}

/// The goal, or the newest point of the pilot's trail that it can fly to in a straight line: where the pilot went, it finds
/// a way.
Vec3 UlmecJuggernaut::NextWaypoint(Vec3 c, Vec3 goal, bool hunting) const
{
    constexpr int Stride = 3, MostTests = 40;
    constexpr float Reach = 50;
    if (!hunting || !trail || Clear(c, goal))
        return goal;
    int tests = 0;
    for (int i = static_cast<int>(trail->Points.size()) - 1; i >= 0 && tests < MostTests; i -= Stride) {
        const Vec3 point = trail->Points[static_cast<size_t>(i)];
        if (glm::distance(point, c) > Reach)
            continue;
        ++tests;
        if (Clear(c, point))
            return point;
    }
    return goal;
}

bool UlmecJuggernaut::Clear(Vec3 a, Vec3 b) const
{
    const float distance = glm::distance(a, b);
    return distance < 0.5f ||
           !Physics::SphereCast(a, 0.6f * ai->bodyRadius, b - a, distance, StandingSolids(KorvaneLayers::WallMask, &Object()));
}

void UlmecJuggernaut::TryWarp(Vec3 goal, bool fight, Vec3 pilot)
{
    constexpr float FromPilot = 14, FromHere = 16, InTheFight = 65, NextTry = 4;
    nextWarp = Time::Now() + NextTry;
    const Vec3 c = ai->Center();
    UlmecSpawnerBeacon* best = nullptr;
    float nearest = 0;
    for (const auto& beacon : UlmecSpawnerBeacon::All) {
        if (!beacon || !beacon->CanPortal() || glm::distance(beacon->Face(), pilot) < FromPilot ||
            glm::distance(beacon->Face(), c) < FromHere)
            continue;
        const float away = glm::distance(beacon->Face(), goal);
        if ((!best || away < nearest) && (!fight || away <= InTheFight)) {
            nearest = away;
            best = beacon.Get();
        }
    }
    if (best)
        Run(Warp(best));
}

/// It announces itself at both ends, so that one can leave, or shoot the gate.
Routine UlmecJuggernaut::Warp(Ref<UlmecSpawnerBeacon> to)
{
    warping = true;
    const Vec3 from = ai->Center();
    FX::FxSystem::Flash(from, {.color = Violet, .intensity = 90, .range = 26, .seconds = WarpTell});
    FX::FxSystem::Sparks(from, Up, {.count = 60, .color = Violet, .speed = {3, 12}, .spread = 1.2f});
    Growl(from, 0.7f);
    to->PortalFlash(1.2f);
    Growl(to->Face(), 0.7f);
    co_await Seconds(WarpTell);

    warping = false;
    if (!ai || ai->Current() == VoxelDroneAI::State::Dead || !to || !to->CanPortal())
        co_return;
    const Vec3 at = Voxels::VoxelWorld::EnsureOpenAir(to->Face() + to->OutDir() * (ai->bodyRadius + 2.5f), ai->bodyRadius + 0.3f,
                                                      8, &Object());
    FX::FxSystem::Explosion(ai->Center(), 1.4f, Violet);
    ai->Teleport(at);
    to->PortalFlash(2);
    Growl(at, 0.6f);
    stuckFrom = at;
    stuckSince = Time::Now();
    nextWarp = Time::Now() + WarpCooldown;
}

void UlmecJuggernaut::CoreDestroyed(Vec3)
{
    auto* run = CampaignRunState::Instance();
    if (!defeatKey.empty() && run && run->Active)
        run->defeatedBosses.insert(defeatKey);
    Notices::Post("ULMEC JUGGERNAUT DESTROYED", Violet);
    SetEnabled(false);
}

} // namespace Korvane::Gameplay
