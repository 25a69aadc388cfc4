#include "game/cockpit/CockpitHud.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/AnchorSocket.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/FacilityKeycard.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/common/LevelInfo.h"
#include "game/enemies/FusionCoreBoss.h"
#include "game/enemies/HiveMotherBoss.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/finale/FusionCoreSever.h"
#include "game/pilot/CampaignRunState.h"
#include "game/pilot/ScanTarget.h"

namespace Korvane::Gameplay {
namespace {

using Phase = MissionController::Phase;

bool IsBreached(const MissionController* mission) { return mission && mission->CurrentPhase != Phase::Breach; }

/// The nearest one that `counts`, no further than `within`.
template <class T, class F> T* Nearest(const std::vector<Ref<T>>& among, Vec3 from, F&& counts, float within = INFINITY)
{
    T* nearest = nullptr;
    for (const Ref<T>& one : among) {
        if (!one || !counts(*one))
            continue;
        const float distance = glm::distance(one->Pose().Position(), from);
        if (distance < within) {
            nearest = one.Get();
            within = distance;
        }
    }
    return nearest;
}

template <class F> SectorGate* FirstGate(std::string_view scene, F&& counts)
{
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && gate->sceneName == scene && counts(*gate))
            return gate.Get();
    return nullptr;
}

Vec3 CenterOf(const Component& boss)
{
    const auto* brain = boss.Object().Get<VoxelDroneAI>();
    return brain ? brain->Center() : boss.Pose().Position();
}

} // namespace

/// Once a level is done with, one gate leads on.
SectorGate* CockpitHud::WayForward(std::string& name)
{
    const std::string& scene = Scenes::Active();
    const auto* run = CampaignRunState::Instance();
    std::string_view to;
    name.clear();
    if (scene == "CampaignFacility" && run && run->defeatedBosses.contains("FACILITY_CPU")) {
        name = "BREACH GAUNTLET GATE";
        to = "CampaignGauntlet";
    } else if (scene == "CampaignGauntlet") {
        name = "FUSION CORE GATE";
        to = "CampaignFusionCore";
    } else {
        return nullptr;
    }
    if (!wayGate || wayGate->sceneName != to)
        for (const Ref<SectorGate>& gate : SectorGate::Active)
            if (gate && gate->IsActive() && !gate->isReturnGate && gate->sceneName == to)
                wayGate = gate;
    return wayGate && wayGate->sceneName == to ? wayGate.Get() : nullptr;
}

FacilityKeycard* CockpitHud::KeyWanted(const MissionController* mission)
{
    constexpr float ReadEvery = 0.5f;
    if (Scenes::Active() != "CampaignFacility" || !mission || mission->CurrentPhase != Phase::Breach)
        return nullptr;
    if (Time::Unscaled() - keysRead >= ReadEvery) {
        keysRead = Time::Unscaled();
        keys = FacilityKeycard::Active;
    }
    const auto* run = CampaignRunState::Instance();
    FacilityKeycard* next = nullptr;
    for (const Ref<FacilityKeycard>& key : keys)
        if (key && key->IsActive() && !(run && run->keycards.contains(key->color)) && (!next || key->color < next->color))
            next = key.Get();
    return next;
}

/// Any key fits any clamp, so what counts is which keys were seated, not which clamps are locked.
bool CockpitHud::IsUncollectedKey(const AnchorKey* key, const CampaignRunState* run)
{
    return key && key->Object().IsActive() && !(run && run->TookAnchorKey(key->keyIndex));
}

CockpitHud::Goal CockpitHud::CampaignWaypoint(const MissionController* mission)
{
    if (!LevelInfo::Current().isCampaign)
        return {};
    std::string name;
    if (const auto* gate = WayForward(name))
        return {gate->Pose().Position(), name, ExitPortal::Green};
    if (const auto* key = KeyWanted(mission))
        return {key->Pose().Position(), key->Label(), key->KeyColor()};
    if (const auto* city = FloatingCityMission::Current(); city && !IsBreached(mission) && city->DomeNodesRemaining > 0) {
        Vec3 node;
        if (city->NearestActiveSubNode(cam->Pose().Position(), node))
            return {node,
                    fmt::format("PURGE BIOSPHERE VIRUS ({}/{})", city->DomeNodesTotal - city->DomeNodesRemaining,
                                city->DomeNodesTotal),
                    {0.68f, 0.25f, 1, 1}};
    }
    const auto* run = CampaignRunState::Instance();
    const auto* sever = FusionCoreSever::Current.Get();
    if (Scenes::Active() == "CampaignHub" && run)
        if (const auto* gate = FirstGate(
                "CampaignFacility", [&](const SectorGate& one) { return !run->completedSectors.contains(one.targetSector); }))
            return {gate->Pose().Position(), gate->label, SectorGate::Open};
    if (Scenes::Active() == "CampaignHub" && run && run->PlanetCleared())
        if (const auto* launch = FirstGate("", [](const SectorGate& one) { return one.IsOpen(); }))
            return {launch->Pose().Position(), launch->label, ExitPortal::Green};
    if (Scenes::Active() == "CampaignFusionCore" && run && !IsBreached(mission) &&
        (!sever || sever->CurrentState == FusionCoreSever::State::Attached))
        return FusionCoreGoal(*run);
    return Scenes::Active() == "CampaignHive" ? HiveGoal(run) : Goal{};
}

/// Fetch a key, set it, cut the clamp that it opened.
CockpitHud::Goal CockpitHud::FusionCoreGoal(const CampaignRunState& run) const
{
    constexpr float ClampsInReach = 60;
    const Vec3 from = cam->Pose().Position();
    const bool allLocked = run.anchorSocketsLocked.size() >= AnchorKey::Count;
    if (!run.anchorKeysHeld.empty()) {
        for (const Ref<FusionCoreBoss>& warden : FusionCoreBoss::Alive)
            if (warden)
                return {CenterOf(*warden), "DEFEAT FUSION CORE WARDEN", Alert};
        if (const auto* socket = Nearest(AnchorSocket::All, from, [](const AnchorSocket& one) { return !one.Unlocked; }))
            return {socket->Pose().Position(), "ATTACH ANCHOR KEY", CodeShard::Gold};
    }
    const auto stands = [](const AnchorSocket& one) {
        const auto* mark = one.Object().Get<ScanTarget>();
        return one.Unlocked && mark && mark->IsEnabled();
    };
    if (const auto* clamp = Nearest(AnchorSocket::All, from, stands, allLocked ? INFINITY : ClampsInReach))
        return {clamp->Pose().Position(), "SEVER ANCHOR CLAMP", ExitPortal::Green};
    if (allLocked)
        return {};
    if (const auto* key = Nearest(AnchorKey::Active, from, [&](const AnchorKey& one) { return IsUncollectedKey(&one, &run); }))
        return {key->Pose().Position(), key->Label(), CodeShard::Gold};
    if (const auto* gate =
            FirstGate("CampaignHive", [](const SectorGate& one) { return one.IsActive() && !one.IsDeactivated(); }))
        return {gate->Pose().Position(), "INSECT TUNNELS · FINAL ANCHOR KEY", SectorGate::Open};
    return {};
}

CockpitHud::Goal CockpitHud::HiveGoal(const CampaignRunState* run)
{
    for (const Ref<AnchorKey>& key : AnchorKey::Active)
        if (key)
            return {key->Pose().Position(), "COLLECT ANCHOR KEY", CodeShard::Gold};
    if (run && run->defeatedBosses.contains("HIVE_MOTHER"))
        if (const auto* gate =
                FirstGate("CampaignFusionCore", [](const SectorGate& one) { return one.IsActive() && !one.isReturnGate; }))
            return {gate->Pose().Position(), "RETURN TO FUSION VAULT", ExitPortal::Green};
    if (const auto* mother = HiveMotherBoss::Active.Get()) {
        const auto* brain = mother->Object().Get<VoxelDroneAI>();
        if (!brain || !brain->IsDead())
            return {CenterOf(*mother), "ULMEC HIVE-MOTHER", Alert};
    }
    return {};
}

} // namespace Korvane::Gameplay
