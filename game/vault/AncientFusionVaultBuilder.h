#pragma once
#include "game/branches/VaultBranches.h"
#include "game/building/WorldStat.h"
#include "game/common/LevelOrder.h"
#include "game/power/AlarmLamps.h"

namespace Korvane::FX {
class GodRayVolume;
}
namespace Korvane::Gameplay {
class FusionCoreSever;
class ReactorCore;
} // namespace Korvane::Gameplay

/// An old twelve-sided hall, 170 m high, with a fusion spire hanging from its ceiling, and the network of branches around it. The
/// order of its stages is in AncientFusionVaultBuilder.cpp; what they share, in VaultKit.h.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

inline constexpr Vec3 SpawnPosition{0, 40, -100}; ///< in the entry tunnel

/// A niche in the hall's wall.
struct Bay {
    Vec3 mouth, inward; ///< `inward` toward the hall's axis
    bool beacon = false;
};

/// What was built, and what later stages must know of earlier ones.
struct Report : WorldStats {
    int variant = 1; ///< of the hall: fusion vault, turbine basilica, sphere rotunda
    VaultBranches::Layout layout;
    std::vector<Bay> bays;
    std::vector<int> beaconAlcoves; ///< panels whose niche holds a spawner
    struct WayUp {
        Vec3 center;
        float halfX, halfZ;
    };
    std::vector<WayUp> waysUp; ///< shafts through the ceiling

    Facility::AlarmLamps alarmLamps;
    std::vector<Ref<Light>> ventSpots;
    std::vector<Ref<FX::GodRayVolume>> godRays;
    std::vector<Vec3> sphereCenters, beacons, anchors;
    std::vector<float> sphereRadii;
    Ref<Gameplay::ReactorCore> core;
    Ref<Gameplay::FusionCoreSever> sever;
    bool spireFromStamp = false;

    // Enemies wait here until all is built, sealed and lined.
    struct Guard {
        Gameplay::UlmecTier tier;
        Vec3 pos;
        Ref<SceneObject> parent;
    };
    struct Protector : Guard {
        Vec3 guarded;
    };
    std::vector<Guard> branchEnemies;
    std::vector<Protector> branchProtectors;
    struct View {
        Vec3 from, to;
        std::string name;
    };
    std::vector<View> views;

    int shards = 0, gates = 0, dronesSpawned = 0, lights = 0;
    bool leaked = false; ///< the hall's air reaches the void
    int sealedVoxels = 0;
    int staticTriangles = 0;
    int64_t staticMs = 0, totalMs = 0;
};

/// `campaignMode`: the last level of a sector, with keys, warden and gates back, instead of the vault alone. The report lives as
/// long as the mission, whose escape needs the plan.
std::shared_ptr<Report> BuildAll(SceneObject& root, const LevelOrder& order, bool campaignMode);

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
