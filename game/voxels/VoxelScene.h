#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/voxels/CarveRules.h"
#include "game/voxels/VoxelPalette.h"

#include <functional>
#include <vector>

namespace Engine {
class SceneObject;
}

namespace Korvane::Voxels {

class VoxelWorld;

/// One removed cell, as carving reports it.
struct CarvedVoxel {
    Vec3 position; ///< of its centre, in the world
    VoxelType type;
    float size;
    float shade;
};

/// The first cells that a carve took out, as many as its caller asked for.
struct Carved {
    size_t most = 0;
    std::vector<CarvedVoxel> cells;
    bool HasRoom() const { return cells.size() < most; }
};

/// One hole in one world, for listeners of `Carving`.
struct Carve {
    Vec3 from, to; ///< ends of a capsule
    float radius;
    const CarveRules& rules;
};

/// Functions and events for all voxel worlds of a scene at once. They can also be called through `VoxelWorld`, as
/// `VoxelWorld::CarveAll`.
class VoxelScene {
public:
    using ShotKind = Voxels::ShotKind;
    static constexpr float CoarseVoxelSize = 0.49f; ///< cells from this size on are coarse
    static constexpr float HeatBand = 1.25f;        ///< cells around a hole that glow, in cells

    inline static std::vector<Ref<VoxelWorld>> All;          ///< every initialised world, in the order of `Init`
    inline static std::vector<Ref<VoxelWorld>> StaticSolids; ///< those that stand still and stop things

    // ---- Carving ----------------------------------------------------------------------------------------------------
    // Return the number of removed cells.
    static int CarveCapsuleAll(Vec3 a, Vec3 b, float radius, const CarveRules& rules, Carved* carved = nullptr);
    static int CarveAll(Vec3 centre, float radius, const CarveRules& rules, Carved* carved = nullptr);
    static int MeltAll(Vec3 centre, float radius, float tickSeconds, const CarveRules& rules,
                       Carved* carved = nullptr);            ///< coarse worlds only
    static void NotifyBlastAt(Vec3 a, Vec3 b, float radius); ///< a hit that carved nothing

    /// Raised before the first cell of a world changes.
    inline static Event<VoxelWorld&, const Carve&> Carving;
    /// A hit cut through live conduits: the two ends where the current leaps out, one place when they lie close together,
    /// and the middle of the hole.
    inline static Event<Vec3, Vec3, Vec3> ConduitCut;
    /// Raised after every carve of the whole scene: capsule ends, radius.
    inline static Event<Vec3, Vec3, float> OnBlastAt;

    // ---- Protected spheres: nothing in them changes, whichever world it belongs to ----------------------------------
    struct ProtectedSphere {
        int id;
        Vec3 center;
        float radius;
    };
    inline static std::vector<ProtectedSphere> ProtectedZones;
    static void SetProtectedZone(int id, Vec3 center, float radius);
    static void RemoveProtectedZone(int id);
    static bool HasProtectedOverlap(Vec3 center, float reach);

    // ---- Space: where there is rock, and where air ------------------------------------------------------------------
    /// Follows a ray through rock and air, up to `range`, to `maxSolid` metres of rock or to a protected sphere. Answers
    /// with how far it came; `stretches` are the runs of rock on the way, from and to.
    static float MarchSolid(Vec3 origin, Vec3 dir, float range, float maxSolid, std::vector<Vec2>& stretches,
                            bool structureOnly = false);
    /// Whether what stands there leaves no room for a thing of that size. `ignoreRoot` and all below it don't count.
    static bool IsSolidStructureAt(Vec3 worldPos, float radius, const SceneObject* ignoreRoot = nullptr);
    /// The point, or a free one around it; the point again when all are taken.
    static Vec3 EnsureOpenAir(Vec3 desired, float radius, float searchRadius, const SceneObject* ignoreRoot = nullptr);

    // ---- Fixtures: lamps and glowing trims that a power cut turns dark ----------------------------------------------
    static bool IsExtinguishableFixture(VoxelType type);
    /// Answers with the number of cells that went dark. `isReachable` may spare some by their place and the side on which
    /// they are seen (see `VoxelWorld::OpenSide`).
    static int ExtinguishAllFixturesNear(Vec3 centre, float horizRadius, float vertRadius,
                                         const std::function<bool(Vec3, Vec3)>& isReachable = {});
};

} // namespace Korvane::Voxels
