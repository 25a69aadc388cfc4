#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "game/common/Notices.h"
#include "game/fx/FxSystem.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/lamps/DeadLampSparks.h"
#include "game/voxels/SeveredCable.h"
#include "game/voxels/VoxelWorld.h"

// What makes arcs.
namespace Korvane::Gameplay {

using Facility::DeadLampSparks;
using Voxels::VoxelWorld;

namespace {

constexpr float CoversWithin = 4, EndCoversWithin = 1.4f; // metres: no second arc so close to one

Vec3 OutOf(Vec3 end, Vec3 craterCenter) { return glm::distance(end, craterCenter) < 0.01f ? Up : Normalised(craterCenter - end); }

} // namespace

// ---- Admission ------------------------------------------------------------------------------------------------------

ElectricalArcHazard* ElectricalArcHazard::Discharge(Vec3 worldPos, float seconds, int bolts, bool small)
{
    std::erase(Active, nullptr);
    if (Active.size() >= MaxActive ||
        std::ranges::any_of(Active, [&](const auto& arc) { return arc->Covers(worldPos, bolts, small); }))
        return nullptr;
    return &Create(bolts > 1 ? "Electrical Discharge" : "Electrical Conduit Arc", worldPos, seconds, bolts);
}

bool ElectricalArcHazard::Covers(Vec3 worldPos, int bolts, bool small) const
{
    return glm::distance(Pose().Position(), worldPos) < CoversWithin && static_cast<int>(lashes.size()) + 1 >= bolts &&
           (small || size >= 1);
}

ElectricalArcHazard* ElectricalArcHazard::DischargeEndpoint(Vec3 worldPos)
{
    std::erase(Active, nullptr);
    if (Active.size() >= MaxWithCableEnds || std::ranges::any_of(Active, [&](const auto& arc) {
            return arc->size < 1 && glm::distance(arc->Pose().Position(), worldPos) < EndCoversWithin;
        }))
        return nullptr;
    return &Create("Severed Cable Endpoint Arc", worldPos, Duration, 1);
}

ElectricalArcHazard& ElectricalArcHazard::Create(const char* name, Vec3 worldPos, float seconds, int bolts)
{
    SceneObject& object = SceneObject::Create(name, VoxelWorld::FragmentParent.Get());
    object.Pose().SetPosition(worldPos);
    auto& arc = object.Add<ElectricalArcHazard>();
    arc.Configure(seconds, bolts);
    Active.push_back(arc);
    return arc;
}

void ElectricalArcHazard::Configure(float seconds, int bolts)
{
    duration = seconds;
    Random& dice = EffectRandom();
    const float first = dice.Range(0.0f, 360.0f);
    for (int i = 1; i < bolts; ++i) {
        Lash& lash = lashes.emplace_back();
        lash.line = AddBolt(fmt::format("Tesla Bolt {}", i + 1));
        lash.side = AngleAxis(first + static_cast<float>(i) * 360 / static_cast<float>(bolts), Up) * Forward +
                    Up * dice.Range(-0.2f, 0.7f);
    }
    if (bolts > 1)
        arcLight->range = 30;
}

void ElectricalArcHazard::Shrink()
{
    if (size < 1)
        return;
    size = SmallScale;
    arcLight->range *= SmallScale;
}

// ---- Conduits -------------------------------------------------------------------------------------------------------

void ElectricalArcHazard::ConduitCut(Vec3 endA, Vec3 endB, Vec3 craterCenter)
{
    if (endA == endB)
        Spawn(endA);
    else
        SpawnSeveredCableEndpoints(endA, endB, craterCenter);
}

void ElectricalArcHazard::Spawn(Vec3 worldPos)
{
    auto* arc = Discharge(worldPos, Duration, 1, true);
    if (!arc)
        return;
    arc->Shrink();
    TriggerLocalPowerOutage(worldPos);
    Notices::Post("CONDUIT ARC · HIGH VOLTAGE", ArcColor);
}

void ElectricalArcHazard::LeapToDeadPilot(Vec3 conduit)
{
    constexpr float SeenSeconds = 1.5f;
    Spawn(conduit);
    for (const auto& arc : Active)
        if (arc && glm::distance(arc->Pose().Position(), conduit) < CoversWithin) {
            arc->didKillNearest = true;
            arc->holdsPilotUntil = arc->elapsed + SeenSeconds;
        }
}

void ElectricalArcHazard::SpawnSeveredCableEndpoints(Vec3 endA, Vec3 endB, Vec3 craterCenter)
{
    if (glm::distance(endA, endB) < Voxels::SeveredCable::OneGap) {
        Spawn(endA);
        DeadLampSparks::Spawn(VoxelWorld::FragmentParent.Get(), endA, OutOf(endA, craterCenter));
        return;
    }
    const bool atA = SparkCableEnd(endA, craterCenter), atB = SparkCableEnd(endB, craterCenter);
    if (!atA && !atB)
        return;
    TriggerLocalPowerOutage((endA + endB) * 0.5f);
    Notices::Post("SEVERED POWER CABLE · LIVE ARC", ArcColor);
}

bool ElectricalArcHazard::SparkCableEnd(Vec3 end, Vec3 craterCenter)
{
    const Vec3 out = OutOf(end, craterCenter), at = NudgeIntoOpenAir(end + out * 0.28f);
    auto* arc = DischargeEndpoint(at);
    if (arc) {
        arc->Shrink();
        arc->SeatOn(-out, 1.5f);
    }
    DeadLampSparks::Spawn(VoxelWorld::FragmentParent.Get(), at, out);
    FX::FxSystem::Sparks(at, out, {.count = 32, .color = ArcCoreColor, .speed = {3.6f, 14}, .spread = 1.1f});
    return arc;
}

// ---- Wrecks ---------------------------------------------------------------------------------------------------------

void ElectricalArcHazard::ConfigureFuelPod()
{
    fromPod = true;
    leapReach = BigReach;
}

void ElectricalArcHazard::FromWreck(Vec3 worldPos, Vec3 toward, float cluster, float reach)
{
    const auto isNear = [&](const auto& arc) {
        return arc && arc->fromPod && glm::distance(arc->Pose().Position(), worldPos) < cluster;
    };
    if (std::ranges::any_of(Active, isNear))
        return;
    if (auto* arc = Discharge(worldPos, Duration, 1, false)) {
        arc->ConfigureFuelPod();
        arc->SeatOn(toward, reach);
    }
}

void ElectricalArcHazard::FromSpawner(Vec3 face, Vec3 outward)
{
    constexpr float Larger = 1.35f;
    outward = Normalised(outward);
    if (outward == Zero)
        outward = Forward;
    auto* arc = Discharge(face + outward * 0.5f, SpawnerDuration, EffectRandom().Range(1, 3), false);
    if (!arc)
        return;
    arc->fromSpawner = true;
    arc->size = Larger;
    arc->leapReach = BigReach * Larger;
    arc->arcLight->range *= Larger;
    arc->SeatOn(-outward, 6);
}

bool ElectricalArcHazard::OnHeap(Vec3 above, float seconds, int most)
{
    if (std::ranges::count_if(Active, [](const auto& arc) { return arc && arc->onHeap; }) >= most)
        return false;
    auto* arc = Discharge(above, seconds, 1, false);
    if (!arc)
        return false;
    arc->onHeap = true;
    arc->leapReach = BigReach;
    arc->SeatOn(Down, 30);
    return true;
}

} // namespace Korvane::Gameplay
