#include "game/enemies/VoxelDroneAI.h"

#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/SweptBody.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/MatchInfo.h"
#include "game/enemies/RobotDrone.h"
#include "game/fx/FxSystem.h"
#include "game/pilot/PilotTarget.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScanTarget.h"
#include "game/sectors/SectorAlarmManager.h"
#include "game/voxels/VoxelWorld.h"

// What a drone makes of what it perceives. How it flies is in VoxelDroneFlight.cpp, and so on.
namespace Korvane::Gameplay {

using Voxels::VoxelType, Voxels::VoxelWorld;

namespace {

constexpr float RetargetSeconds = 0.5f;
constexpr float PatrolSightShare = 1.1f; // a little beyond where it spots, so that it is ready
constexpr float SurelySpotted = 0.55f;   // of the range: nearer, the pilot is engaged even when he looks at it
constexpr float SpringsAt = 0.48f;       // the same for an ambush
constexpr float UnseenSeconds = 2.5f;    // until a fight becomes a search
constexpr float AmbushTell = 0.5f;       // seconds between an ambusher's start and its first shot
constexpr float StartledWithin = 14;     // metres
constexpr float CallHelpSeconds = 2, AnswerSeconds = 1;
constexpr float HelpRadiusBeforeAlarm = 32;

} // namespace

// ---- Life -----------------------------------------------------------------------------------------------------------

/// A blast next door may end it before its first step, while its sector sleeps.
void VoxelDroneAI::Created()
{
    hull = Object().Get<VoxelWorld>();
    if (hull)
        hull->CoreDestroyed.Add(*this, [this](VoxelWorld& broken, Vec3 corePos) { Die(broken, corePos); });
}

void VoxelDroneAI::Started()
{
    body = Object().Get<MovingBody>();
    if (auto* hover = Object().Get<RobotDrone>())
        hover->externallyDriven = true;
    if (hull) {
        lastSolid = hull->SolidCount;
        initialSolid = std::max(lastSolid, 1);
        hadEyes = hull->CountType(VoxelType::SpawnerRed) > 0;
    }
    if (laserFerocity < 0)
        laserFerocity = glm::clamp((bodyRadius - 0.9f) / 2.3f, 0.0f, 1.1f);

    Random& dice = EffectRandom();
    flankSign = Active.size() % 2 ? -1.0f : 1.0f;
    flankAngle = dice.Range(42.0f, 78.0f);
    flankElev = dice.Range(-0.32f, 0.42f);
    strafePhase = dice.Range(0.0f, 10.0f);
    nextLosCheck = Time::Now() + dice.Range(0.0f, 0.18f);
    fixedTick = dice.Range(0, 8);

    const Vec3 c = Center();
    home = HomeFrom(c);
    patrolTarget = home;
    lastValidAir = c;
    ambushLookDir = PickOpenLookDirection(home);

    scan = Object().Get<ScanTarget>();
    if (!scan)
        scan = ScanTarget::Attach(Object(), ScanKind::Enemy, "HOSTILE", centerLocal);
    started = true;
    Enlist();
}

Vec3 VoxelDroneAI::HomeFrom(Vec3 start) const
{
    if (guardOrbit)
        return start;
    if (hasProtectPoint)
        return protectPoint;
    return style == CombatStyle::Aggressive ? start : TuckHomeToCover(start, style == CombatStyle::Ambush);
}

void VoxelDroneAI::Enabled()
{
    if (started && state != State::Dead)
        Enlist();
}

void VoxelDroneAI::Disabled() { std::erase(Active, this); }

void VoxelDroneAI::Enlist()
{
    if (IsActive() && std::ranges::find(Active, this) == Active.end())
        Active.push_back(this);
}

void VoxelDroneAI::ResetStatics()
{
    Active.clear();
    LastAlertTime = -100;
    LastAlertCount = 0;
}
static const Hooks::Anew atLoad(VoxelDroneAI::ResetStatics);

Vec3 VoxelDroneAI::Center() const { return Pose().PointToWorld(centerLocal); }

bool VoxelDroneAI::AnyInCombat()
{
    return std::ranges::any_of(Active, [](const Ref<VoxelDroneAI>& drone) { return drone && drone->IsAlerted(); });
}

void VoxelDroneAI::NetState(State sent)
{
    if (state != State::Dead && sent != State::Dead)
        state = sent;
}

// ---- A step ---------------------------------------------------------------------------------------------------------

void VoxelDroneAI::FixedUpdate()
{
    if (puppet || state == State::Dead || !body || !hull || !hull->IsInitialized())
        return;
    if (!player || (MatchInfo::Current().active && Time::Now() >= nextRetarget))
        FindPlayer();
    stateTime += Time::Delta();
    strafePhase += Time::Delta();
    ++fixedTick;

    const Vec3 c = Center();
    if (fixedTick % 4 == 0 && !VoxelWorld::IsSolidStructureAt(c, std::min(0.4f * bodyRadius, 0.35f), &Object()))
        lastValidAir = c;
    const bool damaged = hull->SolidCount < lastSolid;
    lastSolid = hull->SolidCount;
    if (damaged && IsBlinded())
        return hull->Shatter();

    const Threat threat = Perceive(c, damaged);
    WatchForAlarm(c, threat);
    if (threat.live && threat.distance < StartledWithin && state == State::Combat && Time::Now() >= nextDetectSound) {
        nextDetectSound = Time::Now() + 6.5f;
        KorvaneAudio::PlayAt(SoundId::EnemyDetect, c, 0.9f);
    }
    if (threat.live && damaged)
        Alert(threat.at, true);
    Fly(c, Decide(c, threat), threat.distance);
}

void VoxelDroneAI::FindPlayer()
{
    nextRetarget = Time::Now() + RetargetSeconds;
    if (MatchInfo::Current().active) {
        prey = PilotTarget::Nearest(Center());
        player = prey ? &prey->Object() : nullptr;
        vitals = prey ? prey->vitals : nullptr;
        playerBody = prey ? prey->body : nullptr;
    } else if (auto* found = FindFirst<PlayerVitals>()) {
        vitals = found;
        player = found->Object();
        playerBody = found->Object().Get<MovingBody>();
    }
}

/// It had eyes, and they are all shot out.
bool VoxelDroneAI::IsBlinded() const { return hadEyes && hull->CountType(VoxelType::SpawnerRed) == 0; }

VoxelDroneAI::Threat VoxelDroneAI::Perceive(Vec3 c, bool damaged)
{
    Threat threat;
    threat.live = player && (MatchInfo::Current().active ? prey && prey->Alive() : vitals && !vitals->Dead());
    threat.at = threat.live ? player->Pose().Position() : c;
    threat.way = threat.at - c;
    threat.distance = glm::length(threat.way);

    const bool patrols = state == State::Patrol;
    if (!threat.live || threat.distance >= (patrols ? PatrolSightShare * detectRange : loseRange)) {
        cachedSees = false;
    } else if (damaged || Time::Now() >= nextLosCheck) {
        const bool inTheCrowd = Active.size() > 10 && threat.distance > 26;
        nextLosCheck = Time::Now() + (patrols ? 0.18f : inTheCrowd ? 0.16f : 0.07f);
        cachedSees = HasLineOfSight(c, threat.at);
    }
    threat.seen = cachedSees;
    if (threat.seen)
        lastKnown = threat.at;
    return threat;
}

void VoxelDroneAI::WatchForAlarm(Vec3 c, const Threat& threat)
{
    if (HoldsAmbush())
        return; // an alarm would give it away, and call it out itself
    const bool patrols = state == State::Patrol;
    if (threat.seen && threat.distance < (patrols ? detectRange : loseRange)) {
        alarmSightTimer += Time::Delta();
        if (alarmSightTimer >= alarmRaiseDelay && !alarmRaised) {
            alarmRaised = true;
            Sandbox::SectorAlarmManager::RaiseAlarm(c, threat.at);
        }
    } else if (patrols) {
        alarmSightTimer = std::max(0.0f, alarmSightTimer - 0.5f * Time::Delta());
    }
}

// ---- States ---------------------------------------------------------------------------------------------------------

VoxelDroneAI::Course VoxelDroneAI::Decide(Vec3 c, const Threat& threat)
{
    if (IsAlerted() && !threat.live)
        Enter(State::Patrol);
    if (state == State::Search && threat.seen)
        Enter(State::Combat);

    switch (state) {
    case State::Combat:
        ambushSprung |= style == CombatStyle::Ambush;
        if (threat.seen)
            stateTime = 0;
        else if (stateTime > UnseenSeconds)
            Enter(State::Search);
        return CombatCourse(c, threat);
    case State::Search:
        if (stateTime > searchSeconds) {
            patrolTarget = home;
            Enter(State::Patrol);
        }
        return SearchCourse(c);
    default:
        if (HoldsAmbush()) {
            LieInWait(threat);
            return HoldCourse(c, threat);
        }
        Spot(threat);
        return PatrolCourse(c);
    }
}

void VoxelDroneAI::Spot(const Threat& threat)
{
    if (!threat.seen || threat.distance >= detectRange) {
        spotTimer = std::max(0.0f, spotTimer - 2 * Time::Delta());
        return;
    }
    const bool sneaks = style == CombatStyle::Sneaky;
    spotTimer += Time::Delta();
    if (threat.distance < SurelySpotted * detectRange || IsLookedAt(threat) < 0.25f || spotTimer >= (sneaks ? 0.28f : 0.1f))
        Engage(threat, !sneaks);
}

void VoxelDroneAI::LieInWait(const Threat& threat)
{
    if (!threat.seen || threat.distance >= detectRange ||
        (threat.distance > SpringsAt * detectRange && IsLookedAt(threat) >= 0.08f))
        return;
    ambushSprung = true;
    firstShotDelay = AmbushTell;
    Engage(threat, true);
}

/// 1: the pilot looks straight at it, −1: away from it.
float VoxelDroneAI::IsLookedAt(const Threat& threat) const { return -glm::dot(player->Pose().Forward(), Normalised(threat.way)); }

void VoxelDroneAI::Engage(const Threat& threat, bool callHelp)
{
    Enter(State::Combat); // first, so that it is heard: an alert alone makes a silent search of a patrol
    Alert(threat.at, callHelp);
}

void VoxelDroneAI::Enter(State next)
{
    const State previous = std::exchange(state, next);
    stateTime = 0;
    if (next != State::Combat)
        return;
    nextShot = std::max(nextShot, Time::Now() + firstShotDelay);
    if (previous == State::Patrol) {
        nextDetectSound = Time::Now() + 5.5f;
        KorvaneAudio::PlayAt(SoundId::EnemyDetect, Center());
    }
}

// ---- Alarms ---------------------------------------------------------------------------------------------------------

void VoxelDroneAI::Alert(Vec3 threat, bool callHelp)
{
    if (state == State::Dead || !IsActive())
        return;
    const bool first = !std::exchange(everAlerted, true);
    lastKnown = threat;
    if (state != State::Combat)
        Enter(State::Search);

    int helpers = 0;
    if (callHelp) {
        if (Time::Now() < nextHelpCall)
            return;
        helpers = CallForHelp(threat);
    }
    if (first || helpers > 0) {
        FX::FxSystem::Flash(Center(), {.color = UlmecPurple, .intensity = 25, .range = 14, .seconds = 0.45f});
        FX::FxSystem::Sparks(Center(), Up,
                             {.count = 24, .color = UlmecPurple, .speed = {2, 6}, .spread = 1.8f, .size = 1.4f, .life = 0.8f});
    }
}

int VoxelDroneAI::CallForHelp(Vec3 threat)
{
    nextHelpCall = Time::Now() + CallHelpSeconds;
    const float reach = alarmRaised ? helpRadius : std::min(helpRadius, HelpRadiusBeforeAlarm);
    int helpers = 0;
    for (size_t i = Active.size(); i-- > 0;) {
        VoxelDroneAI* other = Active[i].Get();
        if (!other || other == this || other->state == State::Dead || glm::distance(other->Center(), Center()) > reach ||
            other->HoldsFast(threat))
            continue;
        other->nextHelpCall = std::max(other->nextHelpCall, Time::Now() + AnswerSeconds); // calls don't echo
        other->Alert(threat, false);
        ++helpers;
    }
    LastAlertTime = Time::Now();
    LastAlertCount = helpers;
    return helpers;
}

void VoxelDroneAI::OnSectorAlarm(Vec3 threat)
{
    alarmRaised = true;
    if (!puppet && !HoldsFast(threat))
        Alert(threat, false);
}

void VoxelDroneAI::SectorSleeps(SceneObject& level)
{
    if (IsAlerted())
        Object().SetParent(&level);
}

} // namespace Korvane::Gameplay
