#pragma once
#include "game/building/Site.h"
#include "game/common/SeededStream.h"
#include "game/fortress/WeakWalls.h"

namespace Korvane::Facility {

/// A breach gauntlet while it is built: carves and lights the plan at once, then takes in hazards, enemies and loot. The further
/// the campaign, the faster its machines.
class GauntletSite : public Building::Site {
public:
    /// Also plans walkways and measures the layout. `dice` choose the furniture.
    GauntletSite(SceneObject& root, FacilityBuilder::FacilityLayout& layout, int tier, SeededStream& dice);

    void AddTrailBeacon(Vec3 at); ///< the next on the way
    void AddShard(Vec3 at) const; ///< or beside the machine that stands there
    void AddCache(Vec3 at) const; ///< likewise
    SceneObject& MarkWeakWalls(const WeakWalls& walls) { return walls.Mark(root, shell); }
    /// The arrival from the cathedral, an armory there, and the gate to the fusion core with the place where one comes back.
    void AddWays(Vec3 gateOn, Vec3 back);

private:
    FacilityBuilder::FacilityLayout& layout;
    Voxels::VoxelWorld& shell;
};

} // namespace Korvane::Facility
