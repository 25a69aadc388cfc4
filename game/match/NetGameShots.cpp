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
// quite the same; what a shot takes out of them is sent in their own frame.
namespace Korvane::Net {

using namespace Weapons;
using Gameplay::HitKind;
using Voxels::VoxelWorld;

namespace {

ByteWriter Fire(FireKind kind, uint8_t from) { return Begin(Msg::Fire, from).Put(static_cast<uint8_t>(kind)); }

template <class... Cases> struct Overloaded : Cases... {
    using Cases::operator()...;
};

} // namespace

/// Of a shot that the next one makes good for.
bool NetGame::IsLossy(std::span<const std::byte> fire)
{
    const auto kind = fire.size() > 2 ? static_cast<FireKind>(fire[2]) : FireKind::Bolt;
    return kind == FireKind::Steer || kind == FireKind::Cut || kind == FireKind::Arc;
}

void NetGame::OnFired(const Shot& shot)
{
    if (!Built)
        return;
    const auto send = [&](const ByteWriter& message) {
        Broadcast(message, IsLossy(message.Bytes()) ? Delivery::Unreliable : Delivery::Reliable);
    };
    std::visit(
        Overloaded{
            [&](const BoltShot& bolt) {
                send(Fire(FireKind::Bolt, LocalSlot)
                         .Put(bolt.muzzle)
                         .Put(bolt.direction)
                         .Put(bolt.craterScale)
                         .Put(bolt.pierces)
                         .Put(static_cast<uint8_t>(bolt.level)));
            },
            [&](const MissileShot& missile) {
                send(Fire(FireKind::Missile, LocalSlot)
                         .Put(missile.number)
                         .Put(static_cast<uint8_t>(missile.kind))
                         .Put(missile.muzzle)
                         .Put(missile.direction)
                         .Put(missile.inherited)
                         .Put(enemies.NumberOf(missile.target)));
            },
            [&](const MissileSteered& steered) {
                send(Fire(FireKind::Steer, LocalSlot).Put(steered.number).Put(steered.position).Put(steered.direction));
            },
            [&](const MissileBurst& burst) {
                send(Fire(FireKind::Boom, LocalSlot).Put(burst.number).Put(burst.point).Put(burst.normal).Put(burst.direction));
                Splash(burst.point, burst.normal, burst.radius, burst.harm, burst.blast, burst.struck);
            },
            [&](const RailShot& rail) {
                send(Fire(FireKind::Rail, LocalSlot).Put(rail.muzzle).Put(rail.direction));
                Sweep(rail.muzzle, rail.end, Blast::RailRadius, HitKind::Rail);
            },
            [&](const CutShot& cut) {
                send(Fire(FireKind::Cut, LocalSlot)
                         .Put(cut.muzzle)
                         .Put(cut.origin)
                         .Put(cut.direction)
                         .Put(cut.reach)
                         .Put(cut.depth)
                         .Put(cut.radius)
                         .Put(cut.end));
                constexpr float BeamRadius = 0.3f;
                Sweep(cut.muzzle, cut.end, BeamRadius, HitKind::Cutter);
            },
            [&](const ArcShot& arc) {
                ByteWriter message = Fire(FireKind::Arc, LocalSlot).Put(arc.muzzle).Put(static_cast<uint8_t>(arc.ends.size()));
                for (const Vec3 end : arc.ends)
                    message.Put(end);
                send(message);
                ArcPilots(arc.muzzle, arc.aim);
            },
        },
        shot);
}

/// Missiles are used again: what flies under that number may be another by now.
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
        BoltShot bolt{};
        bolt.muzzle = message.Point();
        bolt.direction = message.Point();
        bolt.craterScale = std::clamp(message.Number(), 0.0f, 1.0f);
        bolt.pierces = message.Flag();
        bolt.level = std::clamp<int>(message.Read<uint8_t>(), 1, Arsenal::MaxPlasma);
        weapon->RemoteBolt(bolt, &shooter);
        pilot->avatar->ShowMuzzleFire(bolt.muzzle, bolt.direction);
        return KorvaneAudio::PlayAt(SoundId::DroneShot, bolt.muzzle, 0.9f, 1.35f);
    }
    case FireKind::Missile: return OnMissile(from, shooter, message);
    case FireKind::Boom: {
        const auto number = message.Read<uint16_t>();
        const Vec3 point = message.Point(), normal = message.Point(), direction = message.Point();
        if (auto* missile = RemoteMissile(from, number))
            missile->DetonateAt(point, normal, direction);
        remoteMissiles.erase({from, number});
        return;
    }
    case FireKind::Steer: {
        const auto number = message.Read<uint16_t>();
        const Vec3 position = message.Point(), direction = message.Point();
        if (auto* missile = RemoteMissile(from, number))
            missile->Correct(position, direction);
        return;
    }
    case FireKind::Rail: {
        const Vec3 muzzle = message.Point(), direction = message.Point();
        return weapon->RemoteRail({muzzle, direction, muzzle});
    }
    case FireKind::Cut: return OnCut(from, message);
    case FireKind::Arc: {
        const Vec3 muzzle = message.Point();
        std::vector<Vec3> ends(message.Read<uint8_t>());
        for (Vec3& end : ends)
            end = message.Point();
        Effects& shown = effects[from];
        if (!shown.arc)
            shown.arc = ArcCaster::Create(*level);
        return shown.arc->ShowRemote(muzzle, ends);
    }
    }
}

void NetGame::OnMissile(uint8_t from, SceneObject& shooter, NetReader& message)
{
    MissileShot missile{};
    missile.number = message.Read<uint16_t>();
    missile.kind = std::min<int>(message.Read<uint8_t>(), LaserWeapon::SeekerKind);
    missile.muzzle = message.Point();
    missile.direction = message.Point();
    missile.inherited = message.Point();
    missile.target = enemies.Find(message.Read<uint16_t>());
    if (auto* flying = weapon->RemoteMissile(missile, &shooter)) {
        flying->NetSeq = missile.number;
        flying->NetOwner = from;
        remoteMissiles[{from, missile.number}] = flying;
    }
    KorvaneAudio::PlayAt(SoundId::DroneShot, missile.muzzle, 1.1f, 0.6f);
}

void NetGame::OnCut(uint8_t from, NetReader& message)
{
    constexpr float Reach = 40, Depth = 8, Radius = 1, ShownFor = 0.15f;
    const Vec3 muzzle = message.Point(), origin = message.Point(), direction = Normalised(message.Point());
    const float reach = std::clamp(message.Number(), 0.0f, Reach), depth = std::clamp(message.Number(), 0.0f, Depth);
    const float radius = std::clamp(message.Number(), 0.0f, Radius);
    const Vec3 end = message.Point();
    Blast::Bore(origin, direction, {reach, depth, radius, 2}, {.spareEnemies = true});
    Effects& shown = effects[from];
    if (!shown.cutter)
        shown.cutter =
            FX::BeamVisual::Create(*level, "Remote Cutter", WeaponPalette::Aura, 6, 0.24f, WeaponPalette::Core, 16, 0.065f);
    shown.cutter->Set(muzzle, end);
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
                          carve.rules.shot.Power(), carve.rules.hardnessCap, static_cast<uint8_t>(carve.rules.shot.Kind())});
}

void NetGame::FlushCarves()
{
    const std::vector<CarveRecord> made = std::exchange(carves, {});
    for (size_t first = 0; Built && first < made.size(); first += CarvesPerPacket) {
        const auto part = std::span(made).subspan(first, std::min<size_t>(CarvesPerPacket, made.size() - first));
        ByteWriter message = Begin(Msg::Carve, LocalSlot).Put(static_cast<uint8_t>(part.size()));
        for (const auto& [enemy, a, b, radius, power, hardnessCap, shot] : part)
            message.Put(enemy).Put(a).Put(b).Put(radius).Put(power).Put(std::min(hardnessCap, 1e4f)).Put(shot);
        Broadcast(message, Delivery::Fragmented);
    }
}

void NetGame::OnCarve(NetReader& message)
{
    constexpr float LargestRadius = 8, Farthest = 40; // of anything that a weapon carves out of an enemy
    if (!Built)
        return;
    std::vector<CarveRecord> received(std::min<int>(message.Read<uint8_t>(), CarvesPerPacket));
    for (CarveRecord& carve : received) {
        carve.enemy = message.Read<uint16_t>();
        carve.a = message.Point();
        carve.b = message.Point();
        carve.radius = std::clamp(message.Number(), 0.0f, LargestRadius);
        carve.power = std::clamp(message.Number(), 0.0f, 1000.0f);
        carve.hardnessCap = std::max(message.Number(), 0.0f);
        carve.shot = std::min<uint8_t>(message.Read<uint8_t>(), static_cast<uint8_t>(Voxels::ShotKind::Mega));
    }
    Voxels::CarveRules rules;
    const CarveRecord* last = nullptr;
    for (const CarveRecord& carve : received) {
        const auto* drone = enemies.Find(carve.enemy);
        auto* body = drone ? drone->Object().Get<VoxelWorld>() : nullptr;
        if (!body || !body->IsInitialized() || glm::length(carve.a) > Farthest || glm::length(carve.b) > Farthest)
            continue;
        if (!last || last->shot != carve.shot || last->power != carve.power)
            rules.shot = {static_cast<Voxels::ShotKind>(carve.shot), carve.power};
        last = &carve;
        rules.hardnessCap = carve.hardnessCap;
        body->CarveCapsule(body->Pose().PointToWorld(carve.a), body->Pose().PointToWorld(carve.b), carve.radius, rules);
    }
}

} // namespace Korvane::Net
