#pragma once
#include "engine/core/SceneObject.h"
#include "game/enemies/UlmecTier.h"
#include "game/facility/SeededStream.h"
#include "game/fortress/WeakWalls.h"
#include "game/power/AlarmLamps.h"

namespace Korvane::Facility {

/// A breach gauntlet while it is built: carves and lights the plan at once, then takes in hazards, enemies and loot. The further
/// the campaign, the faster its machines.
class GauntletSite {
public:
    using Tier = Gameplay::UlmecTier;

    /// Also plans walkways and measures the layout. `dice` choose the furniture.
    GauntletSite(SceneObject& root, FacilityBuilder::FacilityLayout& layout, int tier, SeededStream& dice);

    void AddCrusher(Vec3 retracted, Vec3 extended, Vec3 size, float cycleSeconds, float phase);
    void AddBeam(Vec3 at, Vec3 direction, Vec3 axis, float degrees, float sweepSpeed, float phase);
    void AddSpawner(Vec3 at, Quat turn, std::vector<Tier> tiers);
    void AddEnemy(Tier tier, Vec3 at);
    void AddProtector(Tier tier, Vec3 guarded, Vec3 at, Quat turn);
    void AddCache(Vec3 at); ///< of energy
    void AddShard(Vec3 at);
    void AddTrailBeacon(Vec3 at); ///< the next on the way
    SceneObject& MarkWeakWalls(const WeakWalls& walls) { return walls.Mark(root, shell); }
    /// The arrival from the cathedral, an armory there, and the gate to the fusion core with the place where one comes back.
    void AddWays(Vec3 gateOn, Vec3 back);

private:
    SceneObject& root;
    FacilityBuilder::FacilityLayout& layout;
    Voxels::VoxelWorld& shell;
    AlarmLamps lamps;
    const float speed;
};

} // namespace Korvane::Facility
