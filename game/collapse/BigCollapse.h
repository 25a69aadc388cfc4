#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/jobs/Jobs.h"
#include "game/collapse/NearbyPilot.h"
#include "game/collapse/RubbleQueue.h"
#include "game/collapse/SlicePlan.h"
#include "game/common/CollapseBudget.h"

#include <deque>
#include <memory>
#include <vector>

namespace Engine {
class LooseBody;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// The fall of one large slice that was shot off a hall's structure: it sags about the edge where it broke, comes apart
/// into segments that drop one after another, crushes what it meets and breaks up where it lands. Taking a slice over and
/// letting go of it is in BigCollapse.cpp, the rest in BigCollapseFall.cpp.
class BigCollapse : public Component {
public:
    static constexpr float MinVolume = 5, MinLength = 5; ///< m³ and metres; smaller slices fall as any other piece
    static constexpr int MaxAtOnce = 4, RubbleCap = 70;
    static constexpr float ExtraGravity = 4, SettleSeconds = 0.25f;
    static constexpr float RamDamage = 12, BlastDamage = 10;

    inline static std::vector<Ref<BigCollapse>> Active;
    inline static std::deque<Ref<Voxels::VoxelWorld>> Heap; ///< rubble that makes room for newer, oldest first
    static void ResetStatics();

    /// Called for each slice that has just broken off a standing structure, with its number of cells. Returns true if it takes
    /// the slice over.
    static bool Take(Voxels::VoxelWorld& source, Voxels::VoxelWorld& piece, int voxels);

    std::vector<Ref<Voxels::VoxelWorld>> Rubble; ///< all loose pieces it made
    std::vector<float> Hits;                     ///< its age at each landing
    float Age = 0;
    bool Done = false;
    Voxels::VoxelWorld* Falling() const; ///< the slice while it hangs, then the first segment that hasn't landed

    void Step(float seconds);

protected:
    void Update() override;
    void Destroyed() override;

private:
    struct Segment {
        SlicePlan::Segment plan;
        Ref<Voxels::VoxelWorld> world;
        Ref<LooseBody> body;
        Vec3 basePos{0}, pivot{0}; ///< it tilts about `pivot` before it lets go
        Quat baseRot{1, 0, 0, 0};
        Vec3 last{0};                                     ///< its speed while it fell freely
        float releaseAt = 0, released = -1, touched = -1; ///< ages; below 0: not yet
        bool landed = false, struck = false;
    };

    void Setup(Voxels::VoxelWorld& source, Voxels::VoxelWorld& taken);
    void FindHinge(const Voxels::VoxelWorld& source);
    void Hang();
    void PrepareSegments();
    void Release();
    void PartWith(Segment& segment);

    void HangSegment(Segment& segment) const;
    void ReleaseSegment(Segment& segment);
    void FallSegment(Segment& segment, float seconds);
    void CrushAndDetonate(const Bounds& box) const;
    void LandSegment(Segment& segment);
    void ThrowCubes(const Segment& segment) const;
    void Throw(const Segment& segment, const Wreckage::Cells& piece, bool evictable);
    void CleanUpAfter(const Segment& segment);
    bool AllLanded() const;

    Ref<Voxels::VoxelWorld> piece; ///< the slice
    int initialSolidCount = 0;
    std::vector<Ref<SceneObject>> carried; ///< lamps and fittings of the structure
    Vec3 basePos{0}, hinge{0}, axis{1, 0, 0};
    Vec3 outward{0}; ///< level, from the hinge into the slice; zero when it hangs by no edge
    Quat baseRot{1, 0, 0, 0};
    float sag = 0, hold = 0.6f; ///< degrees; seconds
    float nextSpit = 0;
    bool releasedFlag = false;

    std::shared_ptr<SlicePlan> plan;
    Job planning;
    std::vector<Segment> segments;
    RubbleQueue rubble;
    NearbyPilot pilot;
    CollapseBudget::Heavy heavy;
};

} // namespace Korvane::Gameplay
