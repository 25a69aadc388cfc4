#include "game/hazards/ElectricalArcHazard.h"

#include "engine/audio/Sound.h"
#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/blast/IBlastTarget.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Notices.h"
#include "game/fx/FxSystem.h"
#include "game/fx/GlowPart.h"
#include "game/pilot/PlayerVitals.h"
#include "game/voxels/VoxelWorld.h"

// How an arc lives, and what it hurts.
namespace Korvane::Gameplay {

using FX::FxSystem;
using Voxels::VoxelWorld;
using Weapons::IBlastTarget;

namespace {

constexpr float OneSoundWithin = 4; // metres
constexpr float LightRange = 24;
constexpr float BossStrikePower = 2, BossShockPower = 0.35f;

/// Burns a hole into a drone; of a boss's core it takes as much as a plasma shot of that power.
void Bite(IBlastTarget& drone, Vec3 at, float radius, float hardnessCap, float power)
{
    if (VoxelWorld* hull = drone.Hull())
        hull->CarveSphere(at, radius, {.shot = {Voxels::ShotKind::Plasma, power}, .hardnessCap = hardnessCap});
}

} // namespace

void ElectricalArcHazard::ResetStatics()
{
    Active.clear();
    CableBeacons.clear();
}
static const Hooks::Anew atLoad(ElectricalArcHazard::ResetStatics);

// ---- Life -----------------------------------------------------------------------------------------------------------

void ElectricalArcHazard::Created()
{
    ship = FindFirst<PlayerVitals>();

    const FX::GlowPart orb{.name = "Tesla Plasma Orb", .size = Vec3{0.75f}, .mesh = FX::KorvaneMaterials::UnitSphere()};
    coreOrb = orb.AddTo(Object(), FX::KorvaneMaterials::Glow(ArcCoreColor, 18)).Object();

    boltMat = FX::KorvaneMaterials::Beam(ArcColor, 18, 2, 0.4f);
    bolt = AddBolt("Tesla Bolt");

    arcLight = SceneObject::Create("Arc Light", Object()).Add<PointLight>(ArcColor, 36, LightRange);

    const Vec3 at = Pose().Position();
    const bool isHeard = std::ranges::any_of(Active, [&](const auto& arc) {
        return arc && arc->arcLoop && glm::distance(arc->Pose().Position(), at) < OneSoundWithin;
    });
    if (auto clip = isHeard ? nullptr : KorvaneAudio::Clip(SoundId::ArcHazard)) {
        arcLoop = SceneObject::Create("ArcAudio", Object()).Add<AudioSource>();
        arcLoop->clip = std::move(clip);
        arcLoop->nearest = 6;
        arcLoop->farthest = 65;
        arcLoop->volume = KorvaneAudio::Volume(SoundId::ArcHazard);
        arcLoop->Play();
    }
    FxSystem::Sparks(at, Up, {.count = 60, .color = ArcCoreColor, .speed = {4, 18}, .spread = 1.3f});
}

void ElectricalArcHazard::Destroyed() { std::erase(Active, this); }

void ElectricalArcHazard::Update()
{
    if (Time::Delta() == 0)
        return; // in a pause it must not flicker on
    elapsed += Time::Delta();
    if (elapsed >= duration)
        return Object().Destroy();
    const float strength = Strength();
    Shine(strength);
    if (Time::Now() >= nextShock) {
        nextShock = Time::Now() + ShockInterval;
        Shock();
    }
    if (Time::Now() >= nextSpark) {
        nextSpark = Time::Now() + 0.09f;
        Spit();
    }
    Join();
    UpdateBolts(strength);
}

/// Full for the first third, then less and less, and nothing in the end.
float ElectricalArcHazard::Strength() const
{
    const float fade = Clamp01((elapsed - (duration - FadeSeconds)) / FadeSeconds);
    const float wane = 0.6f * Clamp01((elapsed / duration - 0.33f) / 0.67f);
    return (1 - fade) * (1 - wane);
}

void ElectricalArcHazard::Shine(float strength)
{
    Random& dice = EffectRandom();
    if (arcLoop)
        arcLoop->volume = strength * KorvaneAudio::Volume(SoundId::ArcHazard);
    constexpr float LeastGlow = 0.12f; // one that burns on in the dark is seen from right beside it, too
    const float glow = std::max(Weapons::Blast::NearGlow(Root()), LeastGlow);
    arcLight->intensity = strength * glow * (24 + 24 * dice.Value()) * (size + 0.4f * (1 - size));
    coreOrb->Pose().SetLocalScale(std::max(strength, 0.25f) * (0.6f + 0.25f * dice.Value()) * size);
}

void ElectricalArcHazard::Spit() const
{
    FxSystem::Sparks(Root(), EffectRandom().OnUnitSphere(),
                     {.count = 16, .color = ArcCoreColor, .speed = {3.4f * size, 15 * size}, .spread = 0.9f});
    if (BoltLength() > 0)
        FxSystem::Sparks(end, EffectRandom().OnUnitSphere(),
                         {.count = 12, .color = ArcColor, .speed = {3 * size, 12 * size}, .spread = 0.7f});
}

// ---- Its victims --------------------------------------------------------------------------------------------------------

bool ElectricalArcHazard::HasClearLos(Vec3 from, Vec3 to, const SceneObject* target)
{
    constexpr float OffTheWall = 0.35f, BeforeTheWall = 0.05f; // both ends may lie on surfaces
    const Vec3 way = to - from;
    const float distance = glm::length(way);
    if (distance <= 1e-4f)
        return true;
    QueryFilter solids = KorvaneLayers::StructureMask;
    solids.backFaces = true;
    solids.ignore = target;
    if (distance > 0.8f)
        from += way * (OffTheWall / distance);
    return !Physics::Line(from, to - way * std::min(BeforeTheWall / distance, 0.5f), solids);
}

float ElectricalArcHazard::DistanceToPilot() const
{
    if (!ship || ship->Dead())
        return ship && elapsed < holdsPilotUntil ? 0 : INFINITY;
    const Vec3 pilot = ship->Pose().Position(), here = Pose().Position();
    if (joinedPartner && DistanceToSegment(pilot, Root(), joinedPartner->Root()) <= JoinedSegmentRadius)
        return 0;
    const float distance = glm::distance(pilot, here);
    return distance <= ShockRadius * size && HasClearLos(here, pilot, &ship->Object()) ? distance : INFINITY;
}

std::vector<IBlastTarget*> ElectricalArcHazard::DronesWithin(float radius) const
{
    const Vec3 here = Pose().Position();
    const auto distance = [&](const IBlastTarget* drone) { return glm::distance(drone->Center(), here); };
    std::vector<IBlastTarget*> drones = FindAll<IBlastTarget>();
    std::erase_if(drones, [&](IBlastTarget* drone) {
        return drone->IsDead() || !drone->Hull() || distance(drone) >= radius ||
               !HasClearLos(here, drone->Center(), &drone->Hull()->Object());
    });
    std::ranges::sort(drones, {}, distance);
    return drones;
}

void ElectricalArcHazard::Shock()
{
    const float distance = DistanceToPilot();
    const bool isBolt = distance == 0; // both ends of a joined bolt see the pilot in it, but only one strikes
    if (elapsed >= ShockInterval && distance < INFINITY && !(isBolt && isJoinSecondary))
        ship->TakeDamage(isBolt ? 2 * ShipDamage : ShipDamage, Pose().Position());

    const bool first = !std::exchange(didKillNearest, true);
    const std::vector<IBlastTarget*> drones = DronesWithin((first ? KillRadius : ShockRadius) * size);
    if (first && !drones.empty()) {
        snapTarget = drones.front()->Center();
        strikeUntil = elapsed + 0.3f;
        return Kill(*drones.front(), "CONDUIT ARC · ENEMY DESTROYED");
    }
    for (IBlastTarget* drone : drones) {
        if (drone->IsDead())
            continue; // another one's death took it along
        const Vec3 centre = drone->Center(), toArc = Normalised(Pose().Position() - centre);
        if (fromSpawner)
            Kill(*drone, "SPAWNER ARC · ENEMY DESTROYED");
        else
            Bite(*drone, centre + toArc * (0.4f * drone->BodyRadius()), 1.25f, 1.2f, BossShockPower);
        if (!drone->IsDead())
            drone->Alert(Pose().Position(), false);
        FxSystem::Sparks(centre, Up, {.count = 12, .color = ArcColor, .speed = {2, 9}, .spread = 0.7f});
    }
}

/// Bosses survive it, and are not reported.
void ElectricalArcHazard::Kill(IBlastTarget& drone, const std::string& notice) const
{
    const Vec3 centre = drone.Center();
    Bite(drone, centre, std::max(2.4f * drone.BodyRadius(), 3.2f), 1, BossStrikePower);
    FxSystem::Explosion(centre, 1.35f, ArcColor);
    FxSystem::Sparks(centre, Up, {.count = 28, .color = ArcColor, .speed = {3, 12}, .spread = 0.9f});
    if (drone.IsDead())
        Notices::Post(notice, ArcColor);
}

void ElectricalArcHazard::Join()
{
    if (joinedPartner && joinedPartner->IsActive() && glm::distance(Root(), joinedPartner->Root()) <= JoinRadius)
        return;
    Unjoin();
    ElectricalArcHazard* nearest = nullptr;
    float reach = JoinRadius;
    for (const auto& other : Active) {
        const float distance = other && other != this && !other->joinedPartner && other->IsActive()
                                   ? glm::distance(Root(), other->Root())
                                   : INFINITY;
        if (distance < reach && HasClearLos(Root(), other->Root())) {
            reach = distance;
            nearest = other.Get();
        }
    }
    if (!nearest)
        return;
    joinedPartner = nearest;
    nearest->joinedPartner = this;
    nearest->isJoinSecondary = true;
}

void ElectricalArcHazard::Unjoin()
{
    isJoinSecondary = false;
    if (auto* other = joinedPartner.Get()) {
        other->joinedPartner = nullptr;
        other->isJoinSecondary = false;
    }
    joinedPartner = nullptr;
}

} // namespace Korvane::Gameplay
