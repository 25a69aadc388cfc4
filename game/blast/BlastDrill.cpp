#include "game/blast/Blast.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "game/blast/IShotReceiver.h"
#include "game/blast/WeaponPalette.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/FxSystem.h"

// Shots that go straight through walls.
namespace Korvane::Weapons {

using FX::FxSystem;
using Voxels::Carved;
using Voxels::CarveRules;
using Voxels::VoxelWorld;
using ShotKind = VoxelWorld::ShotKind;

namespace {

constexpr int PlayerWeaponMask = KorvaneLayers::PlayerWeaponMask;

template <class T> T* Owner(const Hit& hit) { return hit.collider->Object().GetInParents<T>(); }

/// How a ray goes through walls.
struct Drill {
    float radius;
    size_t recorded; ///< cells of one wall that may become debris
    int debris;
    Vec2 debrisSpeed;
    int shown; ///< walls in a row that get more than the hole
};

/// Carves the solid runs along a ray. `mark` shows where it enters and leaves the first ones.
template <class Mark>
int DrillThrough(Vec3 origin, Vec3 dir, const std::vector<Vec2>& stretches, const Drill& drill, CarveRules rules, Mark&& mark)
{
    rules.hardnessCap = 1;
    rules.coarseFloor = true;
    int removed = 0, shown = 0;
    for (const Vec2 run : stretches) {
        const Vec3 in = origin + dir * run.x, out = origin + dir * run.y;
        const int tier = Blast::LodTier(in);
        rules.deferConnectivity = tier == 2;
        Carved carved{drill.recorded};
        removed += VoxelWorld::CarveCapsuleAll(in, out, drill.radius, rules, tier == 2 ? nullptr : &carved);
        if (shown++ >= drill.shown)
            continue;
        Blast::SpawnDebris(carved, in, -dir, Blast::Budget(drill.debris, tier), drill.debrisSpeed.x, drill.debrisSpeed.y);
        mark(in, out);
    }
    return removed;
}

} // namespace

int Blast::Rail(Vec3 origin, Vec3 dir, Vec3& end, CarveRules rules)
{
    struct Told {
        Ref<SceneObject> object;
        float distance;
    };
    dir = Normalised(dir);
    std::vector<Hit> hits;
    Physics::RayAll(origin, dir, RailRange, hits, PlayerWeaponMask);
    std::vector<Told> receivers;
    float range = RailRange;
    for (const Hit& hit : hits) { // cells never stop the ray, nor do enemies; anything else solid does
        if (Owner<IShotReceiver>(hit)) {
            const Ref<SceneObject> object = hit.collider->Object();
            if (std::ranges::find(receivers, object, &Told::object) == receivers.end()) // a grid may be hit in several places
                receivers.push_back({object, hit.distance});
        } else if (!Owner<VoxelWorld>(hit)) {
            range = hit.distance;
            break;
        }
    }
    std::vector<Vec2> stretches;
    const float reached = VoxelWorld::MarchSolid(origin, dir, range, RailDepth, stretches);
    end = origin + dir * reached;

    rules.shot = {ShotKind::Rail, 1};
    constexpr Drill Rod{.radius = RailRadius, .recorded = 300, .debris = 24, .debrisSpeed = {4, 13}, .shown = 4};
    const int removed = DrillThrough(origin, dir, stretches, Rod, rules, [&](Vec3 in, Vec3 out) {
        FxSystem::Flash(in - dir * 0.3f, {.color = WeaponPalette::Light, .intensity = 24, .range = 8, .seconds = 0.25f});
        FxSystem::Sparks(in, -dir, {.count = 40, .color = WeaponPalette::Spark, .speed = {5, 20}, .spread = 0.6f});
        FxSystem::Sparks(out, dir, {.count = 30, .color = WeaponPalette::Molten, .speed = {4, 15}, .spread = 0.5f});
    });
    for (const Told& told : receivers)
        if (told.distance <= reached && told.object)
            if (auto* receiver = told.object->GetInParents<IShotReceiver>())
                receiver->OnShot(origin + dir * told.distance, dir);
    return removed;
}

Blast::Bored Blast::Bore(Vec3 origin, Vec3 dir, const Beam& beam, CarveRules rules)
{
    dir = Normalised(dir);
    std::vector<Hit> hits;
    Physics::RayAll(origin, dir, beam.maxRange, hits, PlayerWeaponMask);
    float range = beam.maxRange;
    const auto blocking = std::ranges::find_if(hits, [](const Hit& hit) {
        const auto* world = Owner<VoxelWorld>(hit);
        return !world || world->IsCombatTarget();
    });
    if (blocking != hits.end()) {
        range = blocking->distance;
        if (!Owner<VoxelWorld>(*blocking))
            VoxelWorld::NotifyBlastAt(blocking->point, blocking->point, beam.radius);
    }
    std::vector<Vec2> stretches;
    const float reach = VoxelWorld::MarchSolid(origin, dir, range, beam.maxSolidDepth, stretches, true);
    if (!stretches.empty())
        range = stretches.back().y;

    Bored bored;
    bored.endPoint = origin + dir * std::min(reach, range);
    bored.firstEntry = stretches.empty() ? bored.endPoint : origin + dir * stretches.front().x;
    rules.structureOnly = true;
    const Drill drill{.radius = beam.radius, .recorded = 120, .debris = beam.debrisBudget, .debrisSpeed = {3, 8}, .shown = 2};
    bored.carved = DrillThrough(origin, dir, stretches, drill, rules, [&](Vec3 in, Vec3 out) {
        FxSystem::Sparks(in, -dir, {.count = 14, .color = WeaponPalette::Spark, .speed = {4, 14}, .spread = 0.85f});
        FxSystem::Sparks(out, dir, {.count = 6, .color = WeaponPalette::Molten, .speed = {2, 6}, .spread = 0.65f});
    });
    if (bored.carved == 0 && !hits.empty()) { // a surface that it can't carve glows and rings
        bored.hitNonCarvable = true;
        bored.endPoint = bored.firstEntry;
    }
    return bored;
}

} // namespace Korvane::Weapons
