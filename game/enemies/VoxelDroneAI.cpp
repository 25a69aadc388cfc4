#include "game/enemies/VoxelDroneAI.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/RobotDrone.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/DroneDeathFx.h"
#include "game/pilot/PlayerVitals.h"
#include "game/sectors/SectorAlarmManager.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::VoxelWorld;
namespace Blast = Weapons::Blast;

namespace {

constexpr float MuffledShare = 0.52f; // how far a noise carries round corners
constexpr float LookSeconds = 0.18f;  // between two looks for the pilot
constexpr float UnseenSeconds = 2.5f; // until a fight becomes a search
constexpr float CallHelpSeconds = 2, HelpRadiusBeforeAlarm = 32;

void ShakePilot(Vec3 blast)
{
    constexpr float Reach = 45;
    const auto* pilot = FindFirst<PlayerVitals>();
    auto* craft = pilot ? pilot->Object().Get<Flight::ShipFlightController>() : nullptr;
    const float near = craft ? 1 - glm::distance(craft->Pose().Position(), blast) / Reach : 0;
    if (near > 0)
        craft->AddShake(1.1f * near * near + 0.25f);
}

} // namespace

void VoxelDroneAI::Started()
{
    started = true;
    nextLook = Time::Now() + EffectRandom().Range(0.0f, LookSeconds); // drones of a level look in turn, not all at once
    if (auto* body = Object().Get<VoxelWorld>())
        body->CoreDestroyed.Add(*this, [this](VoxelWorld&, Vec3 corePos) { Die(corePos); });
    Active.push_back(this);
}

void VoxelDroneAI::Enabled()
{
    if (started && state != State::Dead)
        Active.push_back(this);
}

void VoxelDroneAI::Disabled() { std::erase(Active, this); }

Vec3 VoxelDroneAI::Center() const { return Pose().PointToWorld(centerLocal); }

bool VoxelDroneAI::Sees(Vec3 point) const { return !Physics::Line(Center(), point, KorvaneLayers::WallMask); }

bool VoxelDroneAI::HoldsFast(Vec3 threat) const { return holdsAmbush && state == State::Patrol && !Sees(threat); }

void VoxelDroneAI::FixedUpdate()
{
    if (puppet || state == State::Dead)
        return;
    stateTime += Time::Delta();
    if (Time::Now() >= nextLook) {
        nextLook = Time::Now() + LookSeconds;
        LookForPilot();
    }
    if (state == State::Combat && stateTime > UnseenSeconds)
        Enter(State::Search);
    if (state == State::Search && stateTime > searchSeconds)
        Enter(State::Patrol);
    if (state != State::Patrol)
        if (auto* hover = Object().Get<RobotDrone>())
            hover->TurnToward(lastKnown);
}

void VoxelDroneAI::LookForPilot()
{
    const auto* pilot = FindFirst<PlayerVitals>();
    const Vec3 at = pilot ? pilot->Pose().Position() : Zero;
    if (!pilot || pilot->Dead() || glm::distance(at, Center()) > (state == State::Patrol ? detectRange : loseRange) ||
        !Sees(at)) {
        sightTime = 0;
        return;
    }
    lastKnown = at;
    sightTime += LookSeconds;
    if (state != State::Combat) {
        Alert(at, true);
        KorvaneAudio::PlayAt(SoundId::EnemyDetect, Center());
    }
    Enter(State::Combat);
    if (sightTime >= alarmRaiseDelay && !alarmRaised) {
        alarmRaised = true;
        Sandbox::SectorAlarmManager::RaiseAlarm(Center(), at);
    }
}

void VoxelDroneAI::Enter(State next)
{
    state = next;
    stateTime = 0;
}

void VoxelDroneAI::Alert(Vec3 threat, bool callHelp)
{
    if (state == State::Dead || !IsActive())
        return;
    lastKnown = threat;
    if (state != State::Combat)
        Enter(State::Search);
    if (!callHelp || Time::Now() < nextHelpCall)
        return;
    nextHelpCall = Time::Now() + CallHelpSeconds;
    const float reach = alarmRaised ? helpRadius : std::min(helpRadius, HelpRadiusBeforeAlarm);
    for (size_t i = Active.size(); i-- > 0;) {
        VoxelDroneAI* other = Active[i].Get();
        if (other && other != this && other->state != State::Dead && glm::distance(other->Center(), Center()) <= reach &&
            !other->HoldsFast(threat))
            other->Alert(threat, false);
    }
}

void VoxelDroneAI::OnSectorAlarm(Vec3 threat)
{
    alarmRaised = true;
    if (!HoldsFast(threat))
        Alert(threat, false);
}

void VoxelDroneAI::SectorSleeps(SceneObject& level)
{
    if (IsAlerted())
        Object().SetParent(&level);
}

bool VoxelDroneAI::AnyInCombat()
{
    return std::ranges::any_of(Active, [](const Ref<VoxelDroneAI>& drone) { return drone && drone->IsAlerted(); });
}

void VoxelDroneAI::ResetStatics()
{
    Active.clear();
    Killed.Clear();
    LastAlertTime = -100;
    LastAlertCount = 0;
}

void VoxelDroneAI::NetState(State sent)
{
    if (state != State::Dead && sent != State::Dead)
        state = sent;
}

void VoxelDroneAI::Teleport(Vec3 center) { Pose().SetPosition(center - Pose().Rotation() * centerLocal); }

float VoxelDroneAI::SectorFireRate(int sector) { return sector >= 3 ? 1.196f : sector == 2 ? 1.15f : 1; }

float VoxelDroneAI::NextShotDue(float due, float now, float wait, float rate, float step)
{
    return (now - due < step ? due : now) + std::ceil(wait / step - 0.001f) * step / rate;
}

int VoxelDroneAI::HearSound(Vec3 soundOrigin, float radius, Vec3 investigatePos)
{
    int heard = 0;
    for (size_t i = radius > 0 ? Active.size() : 0; i-- > 0;) {
        VoxelDroneAI* drone = Active[i].Get();
        if (!drone || drone->puppet || drone->state == State::Dead || !drone->IsActive())
            continue;
        const float reach = radius * drone->hearingScale, distance = glm::distance(drone->Center(), soundOrigin);
        if (distance > reach || (drone->HoldsFast(soundOrigin) && drone->HoldsFast(investigatePos)))
            continue;
        const bool sees = drone->Sees(soundOrigin);
        if (drone->state == State::Combat || (!sees && distance > reach * MuffledShare))
            continue;
        drone->Alert(investigatePos, sees);
        ++heard;
    }
    return heard;
}

void VoxelDroneAI::NoticeShot(Vec3 from, Vec3 to, Vec3 shooter)
{
    for (size_t i = Active.size(); i-- > 0;) {
        VoxelDroneAI* drone = Active[i].Get();
        if (!drone || drone->state == State::Dead)
            continue;
        const Vec3 centre = drone->Center();
        if (DistanceToSegment(centre, from, to) > drone->nearMissRadius + drone->bodyRadius)
            continue;
        if (drone->state == State::Combat) {
            drone->stateTime = 0;
            drone->lastKnown = shooter;
        } else {
            drone->Alert(shooter, true);
        }
    }
}

/// The wreck hangs in the air while the blast gathers, then everything flies and the pilot's craft shakes.
void VoxelDroneAI::Die(Vec3 corePos)
{
    state = State::Dead;
    std::erase(Active, this);
    KorvaneAudio::PlayAt(SoundId::DroneExplode, corePos);

    const float crater = std::clamp(bodyRadius * 1.15f, 1.5f, 3.0f), fling = bodyRadius * 2 + 7;
    auto& death = FX::DroneDeathFx::Play(corePos, bodyRadius, Pose().Rotation(), VoxelWorld::FragmentParent.Get());
    if (const auto* body = Object().Get<VoxelWorld>())
        death.HoldPieces(
            body->Pieces,
            [=](MovingBody& piece) {
                Blast::Push(piece, corePos, crater * 3.2f, 9);
                Blast::Push(piece, corePos, fling, 20);
            },
            [=] { ShakePilot(corePos); });
    {
        const Voxels::CarveScope restored;
        VoxelWorld::SkipVolatileProps = VoxelWorld::SkipFragments = true; // the wreck itself stays whole
        Blast::Detonate(corePos, Up, crater, 18, 1, false);
    }
    Blast::Impulse(corePos, fling, 20);
    Killed(*this);
    SetEnabled(false);
}

} // namespace Korvane::Gameplay
