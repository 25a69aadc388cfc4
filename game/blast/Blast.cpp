/*
 * Carves craters and derives their effects from what was carved. Detonate runs the chain: the
 * distance to the eye picks a tier, CarveLod removes cells and collects them, and the collected
 * cells feed the debris and the sparks of broken machines. Pushes, flashes and the word to enemies
 * follow. Canister wraps Detonate with settings of its own, while Shake, HurtPilot and Glare are
 * left for callers to add.
 */
#include "game/blast/Blast.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/MovingBody.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/blast/ComputerCraterSparks.h"
#include "game/blast/WeaponPalette.h"
#include "game/common/CollapseBudget.h"
#include "game/common/Eye.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/MatchInfo.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/fx/WhiteHot.h"
#include "game/pilot/PlayerVitals.h"

namespace Korvane::Weapons {

using FX::FxSystem;
using Voxels::VoxelWorld;
using ShotKind = VoxelWorld::ShotKind;

// ---- How much of it the eye will see --------------------------------------------------------------------------------

int Blast::LodTier(Vec3 point)
{
    // Without a camera the distance counts as 0, which gives full detail. Exactly 30 m is still
    // tier 0, exactly 60 m still tier 1.
    const Camera* eye = Eye::Now();
    const float distance = eye ? glm::distance(eye->Pose().Position(), point) : 0;
    return distance > FarDistance ? 2 : distance > NearDistance ? 1 : 0;
}

float Blast::NearGlow(Vec3 point)
{
    constexpr float AllFrom = 6; // metres
    const Camera* eye = Eye::Now();
    // At 3 m half the way to full glow is reached, and squared that leaves a quarter of the flash.
    const float near = eye ? Clamp01(glm::distance(eye->Pose().Position(), point) / AllFrom) : 1;
    return near * near; // as the light on a wall grows
}

int Blast::Budget(int budget, int tier)
{
    if (tier > 1)
        return 0;
    // Tier 1 halves the budget and a heavy collapse halves it again: 80 becomes 40, then 20. A
    // budget of 1 is spared the second halving, which would make it 0.
    budget >>= tier;
    return budget >= 2 && Gameplay::CollapseBudget::IsHeavyCollapseActive() ? budget / 2 : budget;
}

// In tier 2 no cells are collected, so `carved` stays as it was and the debris and machine sparks
// that read it find nothing. The count of removed cells is still returned.
int Blast::CarveLod(Vec3 center, float radius, int tier, CarveRules rules, Carved& carved)
{
    rules.coarseFloor = true;
    rules.deferConnectivity = tier == 2;
    return VoxelWorld::CarveAll(center, radius, rules, tier == 2 ? nullptr : &carved);
}

// ---- Debris, sparks and pushes --------------------------------------------------------------------------------------

void Blast::SpawnDebris(const Carved& carved, Vec3 center, Vec3 normal, int budget, float speedMin, float speedMax, bool whiteHot)
{
    FX::VoxelDebrisPool* pool = FX::VoxelDebrisPool::Instance();
    const int count = static_cast<int>(carved.cells.size());
    budget = std::min(budget, count);
    if (!pool || budget <= 0)
        return;
    Random& dice = EffectRandom();
    // With 600 cells and a budget of 40 the stride is 15: piece 0 comes from cells 0 to 14, piece
    // 1 from 15 to 29. The `min` below keeps the last pick inside the list when it rounds up.
    const float stride = static_cast<float>(count) / budget; // samples the whole crater
    for (int i = 0; i < budget; ++i) {
        const Voxels::CarvedVoxel& cell = carved.cells[std::min(Floor(stride * (i + dice.Value())), count - 1)];
        // A cell right at the centre has no direction to normalise, so it flies along the normal.
        const Vec3 off = cell.position - center, outward = glm::length(off) > 0.01f ? Normalised(off) : normal;
        const float speed = dice.Range(speedMin, speedMax);
        const Vec3 velocity = Normalised(normal * 0.8f + outward) * speed + dice.InUnitSphere() * 1.5f;
        const float glow = dice.Range(0.75f, 1.0f);
        pool->Spawn(cell.position, velocity, dice.InUnitSphere() * 14.0f, cell.type, std::min(cell.size, MaxDebrisSize),
                    whiteHot ? 1 : glow, cell.shade, whiteHot);
    }
}

void Blast::SparkComputerSurface(const Carved& carved, Vec3 point, Vec3 normal, float radius)
{
    const auto isComputer = [](const Voxels::CarvedVoxel& cell) {
        using enum Voxels::VoxelType;
        return cell.type == PanelLight || cell.type == PanelDark || cell.type == LightPanel || cell.type == ServerWall ||
               cell.type == DataCore;
    };
    if (std::ranges::none_of(carved.cells, isComputer))
        return;
    for (int jet = 0; jet < 3; ++jet)
        FxSystem::Sparks(point + normal * 0.12f + ComputerCraterSparks::Across(normal) * radius * 0.85f, normal,
                         {.count = 6, .color = WeaponPalette::Spark, .speed = {1.5f, 5}, .spread = 0.55f});
    ComputerCraterSparks::Spawn(point, normal, radius);
}

void Blast::Impulse(Vec3 point, float radius, float power, float pilotShare)
{
    std::vector<Collider*> found;
    Physics::OverlapAll(point, radius, found, KorvaneLayers::DynamicImpulseMask);
    // Bodies are gathered once each before the first push; otherwise a body with three colliders
    // would be thrown three times as hard.
    std::vector<MovingBody*> bodies; // a body may have many colliders
    for (const Collider* collider : found)
        if (MovingBody* body = collider->Body(); body && !body->IsKinematic() && std::ranges::find(bodies, body) == bodies.end())
            bodies.push_back(body);
    for (MovingBody* body : bodies)
        Push(*body, point, radius, body->Object().Layer() == KorvaneLayers::Player ? power * pilotShare : power);
}

void Blast::Push(MovingBody& body, Vec3 point, float radius, float power)
{
    constexpr float Upward = 0.35f, FullMass = 3; // heavier bodies give way less
    // Up to a mass of 3 the full power counts. A mass of 12 is four times that, and the root of 4
    // halves the power.
    body.Blow(point, radius, power / std::sqrt(std::max(body.mass / FullMass, 1.0f)), Upward);
}

void Blast::Shake(Vec3 point, float reach, float strength)
{
    const Camera* eye = Camera::Main();
    // Falls from 1 at the blast to 0 at `reach`. Without a camera it is 0 too, so the test below
    // also keeps `eye` from being used when null. Halfway out the strength is multiplied by 1.1 *
    // 0.25 + 0.3 = 0.575, at the centre by 1.4.
    const float near = eye ? 1 - glm::distance(eye->Pose().Position(), point) / reach : 0;
    if (auto* craft = near > 0 ? eye->Object().GetInParents<Flight::ShipFlightController>() : nullptr)
        craft->AddShake(strength * (1.1f * near * near + 0.3f));
}

bool Blast::ClearBlastLine(Vec3 from, Vec3 to, const SceneObject* source, const SceneObject* target)
{
    constexpr float OwnWreck = 0.45f; // the ray begins outside the object that just burst
    const Vec3 way = to - from;
    const float distance = glm::length(way);
    QueryFilter solid = KorvaneLayers::StructureMask;
    // Surfaces seen from behind count too, so a ray that starts inside a wall is still stopped on
    // its way out.
    solid.backFaces = true;
    solid.ignore = source;
    solid.accepts = [&](const Collider& other) { return !target || !other.Object().IsUnder(*target); };
    // The start moves 0.45 m toward the target. Within 1 m it stays put, which also avoids a
    // division by zero when both points coincide.
    return !Physics::Line(from + (distance > 1 ? way * (OwnWreck / distance) : Zero), to, solid);
}

void Blast::HurtPilot(Vec3 point, const SceneObject* source, float killRadius, float damageRadius, float maxDamage)
{
    auto* pilot = FindFirst<Gameplay::PlayerVitals>();
    if (!pilot || pilot->Dead())
        return;
    const Vec3 at = pilot->Pose().Position();
    const float distance = glm::distance(at, point);
    // The ray is cast only for a pilot in reach. With the canister's 9, 18 and 65, a pilot at 13.5
    // m takes half, 32.5. The floor of 0.01 avoids a division by zero when both radii are equal.
    if (distance <= damageRadius && ClearBlastLine(point, at, source, &pilot->Object()))
        pilot->TakeDamage((1 - Clamp01((distance - killRadius) / std::max(damageRadius - killRadius, 0.01f))) * maxDamage, point);
}

// ---- Explosions -----------------------------------------------------------------------------------------------------

int Blast::Detonate(Vec3 point, Vec3 normal, float radius, int debrisBudget, CarveRules rules, Effects effects)
{
    constexpr float OfBolts = 0.1f; // six a second hit the wall ahead: they shake the pilot, but don't push the craft
    constexpr float Audible = 1.8f; // the smallest crater that drones hear being made
    Carved carved{600};
    const int tier = LodTier(point);
    // The centre sinks 0.1 m into the surface, against the normal. This must come before the
    // debris and sparks, which read `carved`.
    const int removed = CarveLod(point - normal * 0.1f, radius, tier, rules, carved);
    SpawnDebris(carved, point, normal, Budget(debrisBudget, tier), 5, 13, effects.whiteHot);
    if (tier < 2)
        Impulse(point, radius * 3.2f, 9, rules.shot.Kind() == ShotKind::Plasma ? OfBolts : 1);
    if (effects.shown) {
        const float far = FarGlow(tier);
        FxSystem::Flash(
            point + normal * 0.5f,
            {.color = WeaponPalette::Light, .intensity = 30 * far * NearGlow(point), .range = 9 * radius * far, .seconds = 0.4f});
        // At least one spark flies however small the scale: 30 * 0.01 rounds to 0 and is raised to
        // 1.
        FxSystem::Sparks(
            point, normal,
            {.count = std::max(Round(70 * effects.scale), 1), .color = WeaponPalette::Spark, .speed = {4, 17}, .spread = 0.95f});
        FxSystem::Sparks(
            point, normal,
            {.count = std::max(Round(30 * effects.scale), 1), .color = WeaponPalette::Molten, .speed = {2, 9}, .spread = 0.7f});
        SparkComputerSurface(carved, point, normal, radius);
    }
    // A radius of 2 would carry 22 m and is raised to 24; 5 carries 55; 6 would carry 66 and is
    // cut to 65.
    if (radius >= Audible && effects.shown && MatchInfo::Current().RunsEnemies())
        Heard(point, glm::clamp(radius * 11, 24.0f, 65.0f), point);
    return removed;
}

void Blast::Canister(Vec3 point, float radius, int debrisBudget, CarveRules rules, bool effects)
{
    rules.hardnessCap = 1;
    Detonate(point, Up, radius, debrisBudget, rules, {.shown = effects, .whiteHot = true});
    // Runs even when `effects` is false, which turns off just the flash, the sparks and the word
    // to enemies. A radius of 6 heats 8.1 m around.
    FX::WhiteHot::Add(point, radius * 1.35f);
}

void Blast::Glare(Vec3 point)
{
    FxSystem::Flash(point, {.color = {1, 0.9f, 0.72f, 1}, .intensity = 220, .range = 45, .seconds = 0.5f});
}

} // namespace Korvane::Weapons
