#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/blast/WeaponPalette.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/BeamVisual.h"
#include "game/match/NetGame.h"
#include "game/match/RemotePilot.h"
#include "game/voxels/VoxelWorld.h"
#include "game/weapons/ArcCaster.h"
#include "game/weapons/LaserWeapon.h"
#include "game/weapons/MissileProjectile.h"

// Shots aren't streamed: every machine replays them with its own weapons, and so breaks the same walls. Only enemies are nowhere
// in quite the same place, so what a shot takes out of them is sent in the enemy's own frame.
namespace Korvane::Net {

using namespace Weapons;
using Gameplay::HitKind;
using Voxels::VoxelWorld;

namespace {

template <class... Cases> struct Overloaded : Cases... {
    using Cases::operator()...;
};

} // namespace

void NetGame::OnFired(const Shot& shot)
{
    if (!Built)
        return;
    ByteWriter message = Begin(Msg::Fire, LocalSlot).Put(static_cast<uint8_t>(shot.index()));
    std::visit([&](const auto& one) { message.Put(one); }, shot);
    if (const auto* missile = std::get_if<MissileShot>(&shot))
        message.Put(enemies.NumberOf(missile->target));
    Broadcast(message);

    constexpr float BeamRadius = 0.3f;
    std::visit(Overloaded{
                   [&](const MissileBurst& burst) {
                       Splash(burst.point, burst.normal, burst.radius, burst.harm, burst.blast, burst.struck);
                   },
                   [&](const RailShot& rail) { Sweep(rail.muzzle, rail.end, Blast::RailRadius, HitKind::Rail); },
                   [&](const CutShot& cut) { Sweep(cut.muzzle, cut.end, BeamRadius, HitKind::Cutter); },
                   [&](const ArcShot& arc) { ArcPilots(arc.muzzle, arc.aim); },
                   [](const auto&) {}, // bolts and missiles report their hits themselves, later
               },
               shot);
}

/// Missiles are reused: the one under that number may be another by now.
MissileProjectile* NetGame::RemoteMissile(uint8_t owner, uint16_t number)
{
    const auto found = remoteMissiles.find({owner, number});
    MissileProjectile* missile = found == remoteMissiles.end() ? nullptr : found->second.Get();
    return missile && missile->Active() && missile->Cosmetic() && missile->NetSeq == number && missile->NetOwner == owner
               ? missile
               : nullptr;
}

void NetGame::OnFire(uint8_t from, NetReader& message)
{
    const auto kind = static_cast<FireKind>(message.Read<uint8_t>());
    const Pilot* pilot = from == LocalSlot ? nullptr : Find(from);
    if (!Built || !pilot || !pilot->avatar || !weapon)
        return;
    SceneObject& shooter = pilot->avatar->Object();
    switch (kind) {
    case FireKind::Bolt: {
        const auto bolt = message.Get<BoltShot>();
        weapon->RemoteBolt(bolt, &shooter);
        pilot->avatar->ShowMuzzleFire(bolt.muzzle, bolt.direction);
        return KorvaneAudio::PlayAt(SoundId::DroneShot, bolt.muzzle, 0.9f, 1.35f);
    }
    case FireKind::Missile: {
        auto missile = message.Get<MissileShot>();
        missile.target = enemies.Find(message.Get<uint16_t>());
        return OnMissile(from, shooter, missile);
    }
    case FireKind::Boom: {
        const auto burst = message.Get<MissileBurst>();
        if (auto* missile = RemoteMissile(from, burst.number))
            missile->DetonateAt(burst.point, burst.normal, burst.direction);
        remoteMissiles.erase({from, burst.number});
        return;
    }
    case FireKind::Steer: {
        const auto steered = message.Get<MissileSteered>();
        if (auto* missile = RemoteMissile(from, steered.number))
            missile->Correct(steered.position, steered.direction);
        return;
    }
    case FireKind::Rail: return weapon->RemoteRail(message.Get<RailShot>());
    case FireKind::Cut: return OnCut(from, message.Get<CutShot>());
    case FireKind::Arc: {
        const auto arc = message.Get<ArcShot>();
        Effects& shown = effects[from];
        if (!shown.arc)
            shown.arc = ArcCaster::Create(*level);
        return shown.arc->ShowRemote(arc.muzzle, arc.ends);
    }
    }
}

void NetGame::OnMissile(uint8_t from, SceneObject& shooter, const MissileShot& missile)
{
    if (auto* flying = weapon->RemoteMissile(missile, &shooter)) {
        flying->NetSeq = missile.number;
        flying->NetOwner = from;
        remoteMissiles[{from, missile.number}] = flying;
    }
    KorvaneAudio::PlayAt(SoundId::DroneShot, missile.muzzle, 1.1f, 0.6f);
}

void NetGame::OnCut(uint8_t from, const CutShot& cut)
{
    constexpr float ShownFor = 0.15f; // seconds
    const Blast::Beam beam{.maxRange = cut.reach, .maxSolidDepth = cut.depth, .radius = cut.radius, .debrisBudget = 2};
    Blast::Bore(cut.origin, Normalised(cut.direction), beam, {.spareEnemies = true});
    Effects& shown = effects[from];
    if (!shown.cutter)
        shown.cutter =
            FX::BeamVisual::Create(*level, "Remote Cutter", WeaponPalette::Aura, 6, 0.24f, WeaponPalette::Core, 16, 0.065f);
    shown.cutter->Set(cut.muzzle, cut.end);
    shown.cutter->Show(true);
    shown.cutterUntil = Time::Now() + ShownFor;
}

void NetGame::UpdateEffects()
{
    for (auto& [slot, shown] : effects) {
        if (shown.cutter && Time::Now() >= shown.cutterUntil)
            shown.cutter->Show(false);
        if (shown.arc)
            shown.arc->HideWhenStale();
    }
}

// ---- What shots take out of enemies -----------------------------------------------------------------------------------------

void NetGame::RecordCarve(const VoxelWorld& world, const Voxels::Carve& carve)
{
    if (!OwnShot::IsOpen())
        return;
    const uint16_t enemy = enemies.NumberOf(world.Object().Get<Gameplay::VoxelDroneAI>());
    if (enemy != NoEnemy)
        carves.push_back({enemy, world.Pose().PointToLocal(carve.from), world.Pose().PointToLocal(carve.to), carve.radius,
                          carve.rules.shot.Power(), carve.rules.hardnessCap, carve.rules.shot.Kind()});
}

void NetGame::FlushCarves()
{
    const std::vector<CarveRecord> made = std::exchange(carves, {});
    if (Built)
        InPackets(made, Carve::Most, [this](auto part) { Send(Carve{std::move(part)}); });
}

void NetGame::OnCarve(const Carve& heard)
{
    constexpr float Farthest = 40; // of anything that a weapon carves out of an enemy
    if (!Built)
        return;
    Voxels::CarveRules rules;
    const CarveRecord* last = nullptr;
    for (const CarveRecord& carve : heard.carves) {
        const auto* drone = enemies.Find(carve.enemy);
        auto* body = drone ? drone->Object().Get<VoxelWorld>() : nullptr;
        if (!body || !body->IsInitialized() || glm::length(carve.a) > Farthest || glm::length(carve.b) > Farthest)
            continue;
        if (!last || last->shot != carve.shot || last->power != carve.power)
            rules.shot = {carve.shot, carve.power};
        last = &carve;
        rules.hardnessCap = carve.hardnessCap;
        body->CarveCapsule(body->Pose().PointToWorld(carve.a), body->Pose().PointToWorld(carve.b), carve.radius, rules);
    }
}

} // namespace Korvane::Net
