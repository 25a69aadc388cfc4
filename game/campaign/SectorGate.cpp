#include "game/campaign/SectorGate.h"

#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/campaign/CodeShard.h"
#include "game/common/Colors.h"
#include "game/common/MatchInfo.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/FxSystem.h"
#include "game/fx/GlowPart.h"
#include "game/pilot/ScanTarget.h"
#include "game/run/CampaignRunState.h"
#include "game/run/ShardCount.h"

namespace Korvane::Gameplay {
namespace {

constexpr int SegmentCount = 36;

} // namespace

SectorGate& SectorGate::Create(SceneObject& parent, Vec3 position, Vec3 facing, Gateway way)
{
    SceneObject& object = SceneObject::Create("Sector Gate (" + way.label + ")", parent);
    object.Pose().SetPose(position, LookRotation(facing));
    auto& gate = object.Add<SectorGate>();
    static_cast<Gateway&>(gate) = std::move(way);

    const auto look = FX::KorvaneMaterials::Glow(Color{1}, 1);
    gate.ring = SceneObject::Create("Ring", object);
    for (int i = 0; i < SegmentCount; ++i) {
        const Quat turn = AngleAxis(360.0f * i / SegmentCount, Forward);
        gate.segments.push_back(FX::GlowPart{.name = "Segment",
                                             .size = {i % 3 == 0 ? 0.58f : 0.36f, 0.22f, i % 2 == 0 ? 0.3f : 0.24f},
                                             .at = turn * (Right * RingRadius),
                                             .turn = turn}
                                    .AddTo(*gate.ring, look));
    }
    auto& light = object.Add<PointLight>();
    light.range = 16;
    gate.glow = light;
    gate.scan = ScanTarget::Attach(object, ScanKind::Exit, gate.label, Zero);
    gate.Apply(Locked, 1.2f, 2);
    return gate;
}

void SectorGate::Started()
{
    spawnTime = Time::Now();
    clearedSpawnProximity = !isReturnGate;
}

bool SectorGate::IsDeactivated() const
{
    const auto* run = CampaignRunState::Instance();
    return permanentlyDeactivated || MatchInfo::Current().IsVersus() || // an arena has no way out
           (!gateId.empty() && run && run->deactivatedGates.contains(gateId));
}

bool SectorGate::IsOpen() const
{
    if (IsDeactivated() || (isReturnGate && (Time::Now() < spawnTime + arrivalGrace || !clearedSpawnProximity)))
        return false;
    return unlockCondition ? unlockCondition() : isReturnGate || ShardCount::Collected >= shardsRequired;
}

bool SectorGate::LeavesWreckBehind() const
{
    const auto* run = CampaignRunState::Instance();
    return noReturn && run && run->Active && run->WrecksHere(Scenes::Active()) > 0;
}

bool SectorGate::Contains(Vec3 point) const
{
    const Vec3 local = Pose().PointToLocal(point);
    return std::abs(local.z) < 1.2f && local.x * local.x + local.y * local.y < radius * radius;
}

bool SectorGate::FlewIn(Vec3 position, Vec3 velocity, Vec3 nose)
{
    constexpr float Slowest = 0.5f, NoseAhead = 0.7f, AlongAxis = 0.5f;
    if (!Contains(position)) {
        wasOutside = true;
        return false;
    }
    const Vec3 way = Normalised(velocity);
    return std::exchange(wasOutside, false) && glm::length(velocity) >= Slowest && glm::dot(nose, way) >= NoseAhead &&
           std::abs(glm::dot(way, Pose().Forward())) >= AlongAxis;
}

void SectorGate::Apply(Color color, float emissive, float light)
{
    for (const auto& segment : segments)
        if (segment) {
            segment->overrides.Set("_Color", color);
            segment->overrides.Set("_Intensity", emissive);
        }
    glow->SetEnabled(light > 0.01f);
    glow->color = color;
    glow->intensity = light;
}

void SectorGate::Update()
{
    constexpr float MarkerRange = 24, ClearOfRing = 3.2f;
    if (!vitals)
        vitals = FindFirst<PlayerVitals>();
    if (IsDeactivated()) {
        scan->label = label + " (DEACTIVATED)";
        return Apply(DeactivatedColor, 0.22f, 0);
    }
    const bool alive = vitals && !vitals->Dead();
    const float distance = alive ? glm::distance(vitals->Pose().Position(), Pose().Position()) : INFINITY;
    if (alive && distance > radius + ClearOfRing)
        clearedSpawnProximity = true;

    const bool open = IsOpen();
    Tell(open);
    Glow(open);
    if (distance <= MarkerRange)
        scan->KeepVisible();
}

/// Not once a frame: in a long one a fast craft crosses all of the ring.
void SectorGate::FixedUpdate()
{
    if (!vitals || vitals->Dead())
        return;
    const auto* ship = vitals->Object().Get<Flight::ShipFlightController>();
    const bool flewIn = FlewIn(vitals->Pose().Position(), ship ? ship->Velocity() : Zero, vitals->Pose().Forward());
    if (flewIn && !loading && IsOpen())
        Traverse();
}

void SectorGate::Tell(bool open)
{
    if (open && !std::exchange(wasOpen, open)) {
        FX::FxSystem::Flash(Pose().Position(), {.color = Open, .intensity = 40, .range = 20, .seconds = 0.8f});
        KorvaneAudio::PlayAt(SoundId::GateOpen, Pose().Position(), 1.1f);
    }
    wasOpen = open;
    if (open)
        scan->label = label + " (OPEN · FLY THROUGH)" + (LeavesWreckBehind() ? " · WRECK LEFT BEHIND" : "");
    else if (!lockedLabel.empty())
        scan->label = label + " (" + lockedLabel + ")";
    else if (shardsRequired > 0)
        scan->label = fmt::format("{} (LOCKED {}/{} SHARDS)", label, ShardCount::Collected, shardsRequired);
    else // the way back, which opens once the pilot has left it
        scan->label = label + " (LOCKED)";
}

void SectorGate::Glow(bool open)
{
    ring->Pose().SetLocalRotation(ring->Pose().LocalRotation() * AngleAxis((open ? 90 : 8) * Time::Delta(), Forward));
    const float beat = 0.5f + 0.5f * std::sin((open ? 4 : 1.5f) * Time::Now());
    if (!open)
        return Apply(Locked, 0.85f + 0.25f * beat, 1.4f + 0.6f * beat);
    const Color base = isReturnGate ? Colors::Safe : Open;
    Apply(glm::mix(base, CodeShard::Gold, beat * (isReturnGate ? 0.25f : 0.4f)), 1.55f + 0.3f * beat, 4.5f + 1.8f * beat);
}

void SectorGate::Traverse()
{
    if (onCustomTraverse)
        return onCustomTraverse();
    if (sceneName.empty())
        return;
    if (!Scenes::Exists(sceneName))
        return Log::Warning("The gate {} leads to no known level: {}", label, sceneName);
    loading = true;
    if (targetSector > 0)
        CampaignRunState::Ensure().PrepareSector(targetSector);
    if (auto* run = CampaignRunState::Instance(); run && run->Active) {
        if (oneWay && !gateId.empty())
            run->deactivatedGates.insert(gateId);
        // A sleeping gate hasn't seen the pilot yet when a partner flies through it.
        if (const auto* pilot = FindFirst<PlayerVitals>())
            run->SnapshotFromPlayer(&pilot->Object());
        run->pendingSpawnId = targetSpawnId;
    }
    CampaignRunState::EnterLevel(sceneName);
}

} // namespace Korvane::Gameplay
