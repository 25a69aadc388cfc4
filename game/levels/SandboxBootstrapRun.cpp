#include "game/levels/SandboxBootstrap.h"

#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/physics/Queries.h"
#include "game/audio/KorvaneAudio.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SignalLost.h"
#include "game/cockpit/CockpitHud.h"
#include "game/common/Focus.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/MatchInfo.h"
#include "game/controls/Pad.h"
#include "game/enemies/EnemyBolt.h"
#include "game/flight/FlareLauncher.h"
#include "game/monuments/CampaignHubBuilder.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScannerPing.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/sectors/SectorManager.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Sandbox {

using namespace Gameplay;
using Phase = MissionController::Phase;

namespace {

constexpr float OverlaySeconds = 1; // before the end may be dismissed with the pad

int NewLevelSeed() { return EffectRandom().Range(1, 2147483647); }
int NextOfThree(int number) { return number % 3 + 1; }

/// Finds sleeping ones, too, since nobody may be near.
const ReactorCore* CoreOf(const SceneObject* level) { return level ? level->GetInChildren<ReactorCore>(true) : nullptr; }

} // namespace

bool SandboxBootstrap::cpuRoomWanted = false;

void SandboxBootstrap::ResetStatics() { cpuRoomWanted = false; }
static const Hooks::Anew atLoad(SandboxBootstrap::ResetStatics);

bool SandboxBootstrap::PadAgainAllowed(float overlayAge, bool signalLost, float lostAge)
{
    return overlayAge >= OverlaySeconds && (!signalLost || lostAge >= SignalLost::HintAt);
}

void SandboxBootstrap::Update()
{
    Focus::endScreenReady = false;
    const auto* mission = MissionController::Current();
    if (Focus::InMenu() || MatchInfo::Current().active || (mission && mission->WakingAtHub))
        return;

    bool lost = false;
    const bool overlay = WatchForEnd(lost);
    Keys keys;
    if (Focus::endScreenReady && Controls::Pad::State().Pressed(Controls::PadButton::A)) {
        Controls::Pad::Swallow(Controls::PadButton::A);
        keys.confirm = true;
    }
    if (Monuments::CampaignHubBuilder::UnlockAllDoorsForTesting && TestKeys())
        return;
    // A pilot who wanted to save must not rebuild the sector.
    const bool justLost = IsCampaign() && overlay && !Focus::endScreenReady;
    keys.f5 = Input::Pressed(Key::F5) && !justLost;
    keys.r = overlay && Input::Pressed(Key::R);
    keys.shift = !keys.confirm && (Input::Held(Key::LeftShift) || Input::Held(Key::RightShift));
    if (keys.f5 || keys.r || keys.confirm)
        Act(keys, overlay, lost);
}

bool SandboxBootstrap::WatchForEnd(bool& lost)
{
    const auto* mission = MissionController::Current();
    const auto* vitals = player ? player->Get<PlayerVitals>() : nullptr;
    lost = (vitals && vitals->Dead()) || (mission && mission->CurrentPhase == Phase::Failed);
    if (!lost && !(mission && mission->CurrentPhase == Phase::Complete)) {
        overlaySince = -1;
        return false;
    }
    if (overlaySince < 0)
        overlaySince = Time::Unscaled();
    const auto* signal = SignalLost::Current();
    Focus::endScreenReady = PadAgainAllowed(Time::Unscaled() - overlaySince, signal, signal ? signal->Age() : 0);
    return true;
}

void SandboxBootstrap::Act(const Keys& keys, bool overlay, bool lost)
{
    if (IsCampaign())
        return ActInCampaign(keys, overlay, lost);
    const bool mission =
        layout == Layout::TunnelPrototype || layout == Layout::FacilityPrototype || layout == Layout::AncientFusionVault;
    Restart(mission && !keys.shift ? NewLevelSeed() : order.seed, mission);
}

/// Shift has a meaning with F5 alone, because a pilot who dies while boosting still holds it.
void SandboxBootstrap::ActInCampaign(const Keys& keys, bool overlay, bool lost)
{
    CampaignRunState& run = CampaignRunState::Ensure();
    if (lost && run.OutOfDrones()) {
        CampaignRunState::ResetCampaign();
        return CampaignRunState::EnterHub();
    }
    if (keys.f5 && keys.shift)
        return AskForNewCampaign();
    if (keys.f5 && !overlay && player)
        return run.SaveCheckpointHere(player.Get(), "CHECKPOINT · YOUR NEXT DRONE WAKES HERE");
    if (lost && !keys.f5)
        return run.RespawnAtCheckpoint();
    if (keys.f5) {
        run.ClearSceneCombatState(SceneName());
        if (layout == Layout::CampaignFacility)
            run.ForgetLevelKeys(); // the new one has keys and a core of its own
    }
    Restart(NewLevelSeed(), true);
}

/// The first press only asks, since boost and quick save are the same keys. A pilot who presses again at once, because nothing
/// was saved, hasn't read the question yet.
void SandboxBootstrap::AskForNewCampaign()
{
    constexpr float ReadIn = 0.8f, Holds = 5; // seconds
    const float asked = Time::Unscaled() - askedAt;
    if (asked < ReadIn)
        return;
    if (asked > Holds) {
        askedAt = Time::Unscaled();
        return CampaignRunState::Ensure().Notify("PRESS SHIFT+F5 AGAIN TO END THIS EXPEDITION", {1, 0.35f, 0.2f, 1});
    }
    askedAt = Never;
    CampaignRunState::ResetCampaign();
    Restart(order.seed, true);
}

// ---- Restarts -------------------------------------------------------------------------------------------------------

void SandboxBootstrap::Restart(int newSeed, bool isMission)
{
    EnemyBolt::ClearAll();
    KorvaneAudio::StopAll();
    ResetPlayerSystems();
    RestartLevel(newSeed, isMission);
    if (player)
        if (auto* vitals = player->Get<PlayerVitals>())
            vitals->ResetVitals();
    if (IsCampaign())
        CampaignRunState::Ensure().SnapshotFromPlayer(player.Get());
}

void SandboxBootstrap::RestartLevel(int newSeed, bool isMission)
{
    order.seed = newSeed;
    Rebuild();
    if (!IsCampaign() || !player)
        return ReturnPlayerIfNeeded(isMission);
    ArriveAtEntrance();
    CampaignRunState& run = CampaignRunState::Ensure();
    run.sceneSeeds[SceneName()] = order.seed; // so that coming back shows this level, not the first one
    run.SaveCheckpoint(SceneName(), spawnPos, spawnRot);
}

void SandboxBootstrap::ReturnPlayerIfNeeded(bool force)
{
    constexpr float GrownIntoRock = 0.35f;
    if (player && (force || Physics::Overlaps(player->Pose().Position(), GrownIntoRock, KorvaneLayers::StructureMask)))
        MovePlayer(spawnPos, spawnRot);
}

void SandboxBootstrap::ResetPlayerSystems()
{
    if (!player)
        return;
    for (auto* flares : player->AllInChildren<Flight::FlareLauncher>(true))
        flares->ClearAll();
    for (auto* scanner : player->AllInChildren<ScannerPing>(true))
        scanner->ResetState();
    for (auto* weapon : player->AllInChildren<Weapons::LaserWeapon>(true))
        weapon->ResetState();
    for (auto* display : player->AllInChildren<CockpitHud>(true))
        display->ResetRun();
}

// ---- Warps ----------------------------------------------------------------------------------------------------------

bool SandboxBootstrap::TestKeys()
{
    const bool f6 = Input::Pressed(Key::F6);
    if (f6 && layout == Layout::AncientFusionVault)
        ShowNextVault();
    else if (!IsCampaign())
        return false;
    else if (Input::Pressed(Key::F4))
        WarpToCpuRoom();
    else if (f6)
        WarpToFusionCore();
    else if (Input::Pressed(Key::F7))
        WarpToHub();
    else
        return false;
    return true;
}

void SandboxBootstrap::ShowNextVault()
{
    order.variant = order.variant <= 0 ? 2 : NextOfThree(order.variant);
    EnemyBolt::ClearAll();
    KorvaneAudio::StopAll();
    ResetPlayerSystems();
    Rebuild();
    ReturnPlayerIfNeeded(true);
}

void SandboxBootstrap::WarpToFusionCore()
{
    CampaignRunState& run = CampaignRunState::Ensure();
    run.Active = true;
    if (layout == Layout::CampaignFusionCore)
        run.PrepareSector(NextOfThree(run.activeSector));
    run.SnapshotFromPlayer(player.Get());
    run.pendingSpawnId = "from_gauntlet_top";
    run.Notify(fmt::format("TEST WARP · PLANET {:02} SECTOR {:02} FUSION CORE", run.currentPlanet, run.activeSector),
               ExitPortal::Green);
    CampaignRunState::EnterLevel("CampaignFusionCore");
}

/// In the hub itself, leads to that of the next planet.
void SandboxBootstrap::WarpToHub()
{
    CampaignRunState& run = CampaignRunState::Ensure();
    run.Active = true;
    if (layout != Layout::CampaignHub) {
        run.SnapshotFromPlayer(player.Get());
        run.pendingSpawnId = "from_facility";
        run.Notify("TEST WARP · RETURNED TO SURFACE HUB", ExitPortal::Green);
    } else if (run.Generated()) {
        run.ChartNextPlanet();
        run.pendingSpawnId = "from_victory";
    } else {
        run.currentPlanet = NextOfThree(run.currentPlanet);
        run.completedSectors.clear();
        run.activeSector = 1;
        run.pendingSpawnId = "from_victory";
        run.Notify(fmt::format("TEST PREVIEW · PLANET {:02} SURFACE HUB", run.currentPlanet), ExitPortal::Green);
    }
    CampaignRunState::EnterHub();
}

void SandboxBootstrap::WarpToCpuRoom()
{
    constexpr float AlreadyThere = 30;
    CampaignRunState& run = CampaignRunState::Ensure();
    run.Active = true;
    const auto banner = [&] {
        run.Notify(fmt::format("TEST WARP · SECTOR {:02} CPU ROOM", run.activeSector), ExitPortal::Green);
    };
    if (layout == Layout::CampaignFacility) {
        const ReactorCore* core = CoreOf(Root());
        const bool done =
            !core || core->IsDestroyed || (player && glm::distance(player->Pose().Position(), core->Center()) < AlreadyThere);
        if (!done && GoToCpuRoom())
            return banner();
        run.PrepareSector(NextOfThree(run.activeSector));
    }
    run.SnapshotFromPlayer(player.Get());
    run.pendingSpawnId.clear();
    cpuRoomWanted = true;
    banner();
    CampaignRunState::EnterLevel("CampaignFacility");
}

bool SandboxBootstrap::GoToCpuRoom()
{
    constexpr float Away = 17, DropAtMost = 40, AboveFloor = 5, Clearance = 1.5f;
    constexpr float OwnBody = 9; // hits this near the centre are the core itself
    const ReactorCore* core = CoreOf(Root());
    if (!player)
        player = FindPlayer();
    if (!core || !player)
        return false;

    const QueryFilter structure = KorvaneLayers::StructureMask;
    const Vec3 centre = core->Center();
    if (auto* sectors = FindFirst<SectorManager>())
        sectors->RefreshNow(centre); // or the pilot would be put into what still sleeps there
    for (int i = 0; i < 16; ++i) {
        const float bearing = glm::radians((i % 4) * 90 + (i / 4) * 22.5f);
        const Vec3 over = centre + Away * Vec3{std::sin(bearing), 0, std::cos(bearing)};
        const Hit floor = Physics::Ray(over, Down, DropAtMost, structure);
        if (!floor)
            continue;
        const Vec3 point{over.x, floor.point.y + AboveFloor, over.z}, toCore = centre - point;
        if (Physics::Overlaps(point, Clearance, structure))
            continue;
        const Hit between = Physics::Ray(point, toCore, glm::length(toCore), structure);
        if (between && glm::distance(between.point, centre) > OwnBody)
            continue;
        MovePlayer(point, LookRotation(toCore));
        return true;
    }
    return false;
}

} // namespace Korvane::Sandbox
