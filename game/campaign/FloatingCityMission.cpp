#include "game/campaign/FloatingCityMission.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "game/audio/KorvaneAudio.h"
#include "game/campaign/FloatingCityVirusNode.h"
#include "game/campaign/MissionController.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/fx/FxSystem.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

Ref<FloatingCityMission> current;

constexpr Color Cyan{0.25f, 0.95f, 1, 1}, Green{0.25f, 1, 0.45f, 1}, Amber{1, 0.72f, 0.25f, 1}, Red{1, 0.28f, 0.14f, 1};

void Tell(const char* text, Color color)
{
    if (auto* run = CampaignRunState::Instance())
        run->Notify(text, color);
}

} // namespace

FloatingCityMission* FloatingCityMission::Current() { return current.Get(); }
void FloatingCityMission::Enabled() { current = this; }
void FloatingCityMission::Disabled()
{
    if (current == this)
        current = nullptr;
}

// ---- Seals ------------------------------------------------------------------------------------------------------------------

void FloatingCityMission::Seal::Close(ReactorCore& core, SceneObject& around)
{
    isSealed = true;
    shield = around;
    if (auto* body = core.Object().Get<Voxels::VoxelWorld>())
        body->AddSolidAll({}, 0);
}

void FloatingCityMission::Seal::Open(const ReactorCore* core)
{
    isSealed = false;
    if (shield)
        shield->SetActive(false);
    if (auto* body = core ? core->Object().Get<Voxels::VoxelWorld>() : nullptr)
        body->ClearSolidZones();
}

void FloatingCityMission::SetTransmissionNode(ReactorCore& core, SceneObject& shield, SceneObject& guards)
{
    transmissionNode = core;
    spireGuards = guards;
    nodeId = CampaignRunState::MakePositionId("transmission", core.Center());
    transmission.Close(core, shield);
    core.Destroyed.Add(*this, [this](ReactorCore&) { OnTransmissionNodeDestroyed(); });
}

void FloatingCityMission::SetBaseReactor(ReactorCore& core, SceneObject& shield)
{
    baseReactorCore = core;
    base.Close(core, shield);
}

// ---- The chain --------------------------------------------------------------------------------------------------------------

int FloatingCityMission::DomeNodesRemaining() const
{
    return static_cast<int>(std::ranges::count_if(subNodes, [](const auto& node) { return node && !node->Purged(); }));
}

FloatingCityVirusNode* FloatingCityMission::NearestActiveSubNode(Vec3 from) const
{
    FloatingCityVirusNode* nearest = nullptr;
    for (const auto& node : subNodes)
        if (node && !node->Purged() && (!nearest || glm::distance(node->Center(), from) < glm::distance(nearest->Center(), from)))
            nearest = node.Get();
    return nearest;
}

bool FloatingCityMission::WasBroken(const std::string& id)
{
    const auto* run = CampaignRunState::Instance();
    return run && run->Active && run->destroyedSpawners.contains(id);
}

void FloatingCityMission::NoteBroken(const std::string& id)
{
    if (auto* run = CampaignRunState::Instance(); run && run->Active)
        run->destroyedSpawners.insert(id);
}

void FloatingCityMission::CatchUp()
{
    AiRescued = WasBroken(nodeId);
    if (AiRescued || (!subNodes.empty() && DomeNodesRemaining() == 0))
        transmission.Open(transmissionNode.Get());
    if (AiRescued && transmissionNode) {
        transmissionNode->Object().SetActive(false);
        transmissionNode->Object().Destroy();
    } else if (!transmission.isSealed) {
        PostSpireGuards();
    }
    if (IsBaseReactorDue())
        base.Open(baseReactorCore.Get());
}

void FloatingCityMission::OnSubNodePurged()
{
    if (transmission.isSealed && DomeNodesRemaining() == 0)
        UnsealTransmissionNode();
}

void FloatingCityMission::UnsealTransmissionNode()
{
    transmission.Open(transmissionNode.Get());
    Tell("ALL BIOSPHERE SUBNETS RESTORED · DESTROY TOP SPIRE TRANSMISSION NODE", {0.2f, 0.95f, 1, 1});
    PostSpireGuards();
}

void FloatingCityMission::PostSpireGuards()
{
    if (!spireGuards || !transmissionNode)
        return;
    const Vec3 node = transmissionNode->Center();
    UlmecEnemyFactory::BuildHunter(*spireGuards, UlmecTier::Sentinel, node + Vec3{14, 4, 0}, NoTurn);
    UlmecEnemyFactory::BuildProtector(*spireGuards, UlmecTier::Archon, node + Vec3{-12, 2, 8}, node, NoTurn);
}

void FloatingCityMission::OnTransmissionNodeDestroyed()
{
    AiRescued = true;
    NoteBroken(nodeId);
    Tell(BossDefeated ? "FRIENDLY AI RESCUED · CENTRAL BASE REACTOR UNSEALED!"
                      : "FRIENDLY AI RESCUED · DEFEAT CORE WARDEN & DESTROY BASE REACTOR",
         Cyan);
    TryUnsealBaseReactor();
}

void FloatingCityMission::OnCoreBossDefeated()
{
    BossDefeated = true;
    Tell(AiRescued ? "ULMEC CORE WARDEN DESTROYED · CENTRAL BASE REACTOR UNSEALED!"
                   : "ULMEC CORE WARDEN DESTROYED · RESCUE AI AT TOP SPIRE TO UNSEAL BASE REACTOR",
         Green);
    TryUnsealBaseReactor();
}

bool FloatingCityMission::IsBaseReactorDue() const
{
    const bool isFree = AiRescued || !transmissionNode || transmissionNode->IsDestroyed;
    return base.isSealed && BossDefeated && isFree;
}

void FloatingCityMission::TryUnsealBaseReactor()
{
    if (!IsBaseReactorDue())
        return;
    base.Open(baseReactorCore.Get());
    Tell("CENTRAL BASE REACTOR UNSEALED · DESTROY THE CORE!", Amber);
}

// ---- The end ----------------------------------------------------------------------------------------------------------------

void FloatingCityMission::OnBaseMeltdownBegan()
{
    Tell("BASE REACTOR CRITICAL · ESCAPE TO SPACE ELEVATOR!", Red);
    Run(SecondaryBlasts());
}

/// Light and sound alone: nothing may come down on the way out.
Routine FloatingCityMission::SecondaryBlasts()
{
    constexpr Vec3 Sites[]{{0, -12, 0}, {24, -10, 0}, {-24, -10, 0}, {0, -10, 24}, {0, -6, -24}};
    constexpr int Count = 8;
    for (int i = 0; i < Count; ++i) {
        co_await Seconds(2.2f);
        const auto* mission = MissionController::Current();
        if (!mission || mission->CurrentPhase != MissionController::Phase::Escape)
            co_return;
        const Vec3 at = Pose().PointToWorld(Sites[i % std::size(Sites)] + 3.5f * EffectRandom().InUnitSphere());
        FX::FxSystem::Flash(at, {.color = {1, 0.45f, 0.15f, 1}, .intensity = 42, .range = 24, .seconds = 0.25f});
        KorvaneAudio::PlayAt(SoundId::CanisterBlast, at);
    }
}

} // namespace Korvane::Gameplay
