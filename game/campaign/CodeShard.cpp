#include "game/campaign/CodeShard.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/fx/FxSystem.h"
#include "game/fx/GlowPart.h"
#include "game/pilot/ScanTarget.h"
#include "game/run/CampaignRunState.h"
#include "game/run/ShardCount.h"

namespace Korvane::Gameplay {
namespace {

constexpr float CoreSize = 0.45f, Brightness = 4.8f;

} // namespace

CodeShard* CodeShard::Spawn(SceneObject& parent, Vec3 position)
{
    using FX::KorvaneMaterials::Glow;
    std::string id = fmt::format("shard:{}:{},{},{}", Scenes::Active(), Round(position.x), Round(position.y), Round(position.z));
    ShardCount::Known.insert(id);
    if (const auto* run = CampaignRunState::Instance(); run && run->Active && run->collectedIds.contains(id))
        return nullptr;

    static const auto CoreLook = Glow(Violet, 1.85f), HaloLook = Glow(Gold, 1.45f);
    SceneObject& object = SceneObject::Create("Kill-Code Shard", parent);
    object.Pose().SetPosition(position);
    auto& shard = object.Add<CodeShard>();
    shard.home = position;
    shard.shardId = std::move(id);
    shard.core = FX::GlowPart{.name = "Core", .size = Vec3{CoreSize}, .turn = Euler(45, 0, 45)}.AddTo(object, CoreLook).Object();
    shard.halo = SceneObject::Create("Halo", object);
    for (int bar = 0; bar < 3; ++bar)
        FX::GlowPart{.name = "Bar",
                     .size = {1.5f, 0.06f, 0.06f},
                     .at = {0, 0, 0.065f * (bar - 1)},
                     .turn = AngleAxis(60.0f * bar, Forward)}
            .AddTo(*shard.halo, HaloLook);
    shard.glow = object.Add<PointLight>(Violet, Brightness, 9);
    shard.scan = ScanTarget::Attach(object, ScanKind::Vault, "KILL-CODE SHARD", Zero);
    return &shard;
}

void CodeShard::ForgetLevel(const std::string& scene)
{
    const auto* run = CampaignRunState::Instance();
    std::erase_if(ShardCount::Known, [&](const std::string& id) {
        return CampaignRunState::MatchesScene(id, scene) && !(run && run->collectedIds.contains(id));
    });
}

void CodeShard::ResetCounts()
{
    ShardCount::Reset();
    LastCollectTime = -100;
}
static const Hooks::Anew atLoad(CodeShard::ResetCounts);

void CodeShard::Update()
{
    const float pulse = 0.8f + 0.2f * std::sin(4 * age), seconds = Time::Delta();
    core->Pose().SetLocalScale(CoreSize * pulse);
    core->Pose().SetRotation(AngleAxis(90 * seconds, Up) * core->Pose().Rotation());
    halo->Pose().SetLocalRotation(halo->Pose().LocalRotation() * AngleAxis(25 * seconds, Right) * AngleAxis(60 * seconds, Up));
    glow->intensity = Brightness * pulse;
    if (Float(
            {.reach = attractRange, .contact = collectRange, .fastest = 18, .slowest = 4, .bobHeight = 0.25f, .bobSpeed = 1.4f}))
        Collect();
}

void CodeShard::Collect()
{
    ++ShardCount::Collected;
    LastCollectTime = Time::Now();
    if (auto* run = CampaignRunState::Instance(); run && run->Active) {
        run->collectedIds.insert(shardId);
        run->shardsCollected = ShardCount::Collected;
    }
    const Vec3 at = Pose().Position();
    FX::FxSystem::Flash(at, {.color = Violet, .intensity = 30, .range = 10, .seconds = 0.5f});
    FX::FxSystem::Sparks(at, Up, {.count = 60, .color = Violet, .speed = {3, 11}, .spread = 2, .size = 1.6f, .life = 1.2f});
    FX::FxSystem::Sparks(at, Up, {.count = 30, .color = Gold, .speed = {2, 7}, .spread = 2});
    KorvaneAudio::Play2D(SoundId::CrystalShatter, 0, 0.7f);
    vitals->AddHull(hullRestore, false);
    scan->SetEnabled(false);
    Picked(*this);
    Object().Destroy();
}

} // namespace Korvane::Gameplay
