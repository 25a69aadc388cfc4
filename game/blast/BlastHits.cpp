#include "game/blast/Blast.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "game/blast/IBlastTarget.h"
#include "game/blast/MissileProfile.h"
#include "game/blast/WeaponPalette.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/FxSystem.h"
#include "game/power/PowerShock.h"

namespace Korvane::Weapons {

using FX::FxSystem;
using Voxels::Carved;
using Voxels::CarveRules;
using Voxels::VoxelWorld;
using ShotKind = VoxelWorld::ShotKind;

namespace {

/// What a crater blows out: how many puffs, how large, how fast, for how long, how dense.
struct Dust {
    int puffs;
    Vec2 size, speed, seconds;
    float density;
};
constexpr Dust BoltDust{4, {0.5f, 0.9f}, {0.8f, 3}, {0.8f, 1.5f}, 0.4f};
constexpr Dust MissileDust{16, {1, 1.8f}, {1.5f, 6}, {2.2f, 3.5f}, 0.85f};

void BlowDust(Vec3 point, Vec3 normal, const Dust& dust)
{
    if (Blast::LodTier(point) == 2)
        return;
    Random& dice = EffectRandom();
    const auto roll = [&](Vec2 range) { return dice.Range(range.x, range.y); };
    for (int puff = 0; puff < dust.puffs; ++puff) {
        const Vec3 velocity = Normalised(normal * 1.2f + dice.InUnitSphere()) * roll(dust.speed);
        const Vec3 from = point + normal * 0.5f + dice.InUnitSphere() * 0.6f;
        const float size = roll(dust.size), life = roll(dust.seconds);
        FxSystem::Smoke(from, velocity, {.size = size, .seconds = life, .color = {0.2f, 0.19f, 0.18f, dust.density}});
    }
}

} // namespace

// ---- Plasma ---------------------------------------------------------------------------------------------------------

int Blast::PlasmaHit(Vec3 point, Vec3 normal, float radius, int debris, float scale, CarveRules rules)
{
    const float power = scale * scale;
    rules.shot = {ShotKind::Plasma, power};
    const int removed =
        Detonate(point, normal, radius * scale, Round(debris * power), rules, {.scale = glm::clamp(power, 0.45f, 1.0f)});
    if (removed > 0)
        BlowDust(point, normal, BoltDust);
    return removed;
}

void Blast::Pulse(Vec3 point, Vec3 normal, float radius, int debrisBudget, Vec3 travelDir, const CarveRules& rules)
{
    Carved carved{96};
    const int tier = LodTier(point);
    CarveLod(point - normal * 0.08f, radius, tier, rules, carved);
    SpawnDebris(carved, point, normal, Budget(debrisBudget, tier), 3, 9);
    if (tier < 2)
        Impulse(point, radius * 2.6f, 2.5f);
    const float far = FarGlow(tier);
    FxSystem::Flash(point + normal * 0.35f,
                    {.color = WeaponPalette::Light, .intensity = 16 * far, .range = 6.5f * far, .seconds = 0.14f});
    FxSystem::Flash(point + normal * 0.12f,
                    {.color = WeaponPalette::Core, .intensity = 22 * far, .range = 2.2f, .seconds = 0.06f});
    FxSystem::Sparks(point, Normalised(normal + Reflect(travelDir, normal)),
                     {.count = 22, .color = WeaponPalette::Spark, .speed = {9, 24}, .spread = 0.45f});
    FxSystem::Sparks(point, normal, {.count = 18, .color = WeaponPalette::Spark, .speed = {3, 10}});
    FxSystem::Sparks(point, normal,
                     {.count = 4, .color = WeaponPalette::Core, .speed = {0.2f, 1.2f}, .size = 3.2f, .life = 0.18f});
    FxSystem::Sparks(point, normal,
                     {.count = 10, .color = WeaponPalette::Molten, .speed = {2, 7}, .spread = 0.7f, .size = 1.3f, .life = 1.2f});
}

int Blast::Cut(Vec3 point, Vec3 normal, float radius, int debrisBudget, float meltTick)
{
    Carved carved{96};
    const int tier = LodTier(point);
    Carved* const seen = tier == 2 ? nullptr : &carved;
    const Vec3 centre = point - normal * 0.12f;
    const CarveRules rules{
        .shot = {ShotKind::Plasma, 0.5f}, .hardnessCap = 1, .coarseFloor = meltTick <= 0, .deferConnectivity = tier == 2};
    int removed = VoxelWorld::CarveAll(centre, radius, rules, seen);
    if (meltTick > 0)
        removed += VoxelWorld::MeltAll(centre, radius, meltTick, rules, seen);
    SpawnDebris(carved, point, normal, Budget(debrisBudget, tier), 2.5f, 7.5f);
    return removed;
}

// ---- Missiles -------------------------------------------------------------------------------------------------------

namespace {

/// A missile's crater, lying a little further along its flight, with push, flash and smoke.
int Concussion(Vec3 point, Vec3 normal, Vec3 travelDir, const MissileProfile& p, CarveRules rules)
{
    Carved carved{900};
    const int tier = Blast::LodTier(point);
    const Vec3 centre = point + travelDir * (p.craterRadius * 0.3f) - normal * 0.1f;
    rules.hardnessCap = p.hardnessCap;
    const int removed = Blast::CarveLod(centre, p.craterRadius, tier, rules, carved);
    Blast::SpawnDebris(carved, point, normal, Blast::Budget(p.debris, tier), 6, 16);
    if (tier < 2)
        Blast::Impulse(point, p.impulseRadius, p.impulse);
    Facility::PowerShock(point, p.kind == MissileType::Mega ? 1 : 0.55f);

    BlowDust(point, normal, MissileDust);
    const float far = Blast::FarGlow(tier);
    FxSystem::Flash(point + normal * 0.6f,
                    {.color = {1, 0.75f, 0.45f, 1}, .intensity = 45 * far, .range = 16 * far, .seconds = 0.5f});
    FxSystem::Flash(point + normal * 0.3f, {.color = WeaponPalette::Core, .intensity = 60 * far, .range = 5, .seconds = 0.05f});
    FxSystem::Sparks(point, normal, {.count = 90, .color = {1, 0.7f, 0.35f, 1}, .speed = {5, 22}});
    FxSystem::Sparks(point, normal, {.count = 50, .color = WeaponPalette::Spark, .speed = {6, 26}, .spread = 0.8f});
    FxSystem::Sparks(point, normal, {.count = 6, .color = WeaponPalette::Core, .speed = {0.3f, 2}, .size = 4, .life = 0.2f});
    return removed;
}

const IBlastTarget* LivingDrone(const VoxelWorld& body)
{
    const auto* drone = body.Object().Layer() == KorvaneLayers::Enemy ? body.Object().Get<IBlastTarget>() : nullptr;
    return drone && !drone->IsDead() ? drone : nullptr;
}

/// The drones that a mega missile's shock reaches, as they stand before anything is carved.
std::vector<Ref<VoxelWorld>> DronesInShock(Vec3 from)
{
    std::vector<Ref<VoxelWorld>> found;
    for (const Ref<VoxelWorld>& body : VoxelWorld::All)
        if (const IBlastTarget* drone = body && body->IsActive() ? LivingDrone(*body) : nullptr)
            if (glm::distance(from, drone->Center()) - drone->BodyRadius() < Blast::MegaShock && Blast::ClearLine(from, *drone))
                found.push_back(body);
    return found;
}

/// Breaks a drone open on the side that faces the blast: the nearer, the deeper.
int ShockDrone(VoxelWorld& body, Vec3 from, const CarveRules& rules)
{
    const IBlastTarget* drone = LivingDrone(body);
    if (!drone)
        return 0;
    const Vec3 centre = drone->Center();
    const float nearness = 1 - 0.5f * Clamp01(glm::distance(centre, from) / Blast::MegaShock);
    const Vec3 wound = centre + Normalised(from - centre) * (drone->BodyRadius() * 0.35f);
    return body.CarveSphere(wound, nearness * (drone->BodyRadius() * 0.45f + 0.45f), rules);
}

int Mega(Vec3 point, Vec3 normal, Vec3 travelDir, const MissileProfile& p, CarveRules rules)
{
    const Vec3 from = point + normal * 0.5f;
    const std::vector<Ref<VoxelWorld>> shaken = DronesInShock(from);
    rules.shot = {ShotKind::Mega, 1};
    int removed = Concussion(point, normal, travelDir, p, rules);
    rules.hardnessCap = 1;
    rules.coarseFloor = true;
    for (const Ref<VoxelWorld>& body : shaken)
        if (body)
            removed += ShockDrone(*body, from, rules);
    Blast::Impulse(point, Blast::MegaShock, p.impulse * 1.5f);
    FxSystem::Explosion(point + normal * 0.8f, 2.6f, {1, 0.6f, 0.25f, 1});
    FxSystem::Flash(point + normal, {.color = {1, 0.85f, 0.65f, 1}, .intensity = 90, .range = 34, .seconds = 0.7f});
    return removed;
}

} // namespace

int Blast::MissileHit(Vec3 point, Vec3 normal, Vec3 travelDir, const MissileProfile& p, CarveRules rules)
{
    constexpr float FullPower = 2.2f; // crater radius of a whole missile; seekers carry less
    if (p.kind == MissileType::Mega)
        return Mega(point, normal, travelDir, p, rules);
    rules.shot = {ShotKind::Missile, std::min(p.craterRadius / FullPower, 1.0f)};
    return Concussion(point, normal, travelDir, p, rules);
}

// ---- Arcs -----------------------------------------------------------------------------------------------------------

int Blast::Zap(VoxelWorld* body, Vec3 from, Vec3 center, float bodyRadius, float radius)
{
    constexpr float Step = 0.05f;
    if (!body || !body->IsInitialized())
        return 0;
    const Vec3 target = center + EffectRandom().InUnitSphere() * 0.4f, dir = Normalised(target - from);
    const float length = glm::distance(from, target);
    Vec3 hit = target;
    for (float way = std::max(length - 1.5f * bodyRadius, 0.0f); way < length; way += Step)
        if (body->ContainsSolidAtWorld(from + dir * way)) {
            hit = from + dir * (way + radius * 0.5f);
            break;
        }
    const int tier = LodTier(hit);
    Carved carved{64};
    const int removed = body->CarveSphere(hit, radius, {.hardnessCap = 1, .coarseFloor = true}, &carved);
    SpawnDebris(carved, hit, -dir, Budget(5, tier), 3, 9);
    FxSystem::Sparks(hit, -dir, {.count = 12, .color = WeaponPalette::Spark, .speed = {3, 12}});
    return removed;
}

bool Blast::ClearLine(Vec3 from, const IBlastTarget& enemy, const IBlastTarget* via)
{
    const Vec3 way = enemy.Center() - from;
    const float distance = glm::length(way);
    if (distance <= 0.05f)
        return true;
    std::vector<Hit> hits;
    Physics::RayAll(from, way, distance, hits, KorvaneLayers::PlayerWeaponMask);
    return std::ranges::all_of(hits, [&](const Hit& hit) {
        const auto* drone = hit.collider->Object().GetInParents<IBlastTarget>();
        return drone && (drone == &enemy || drone == via);
    });
}

} // namespace Korvane::Weapons
