#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/jobs/Jobs.h"
#include "game/collapse/NearbyPilot.h"
#include "game/collapse/RubbleQueue.h"
#include "game/collapse/SectionPlan.h"
#include "game/common/CollapseBudget.h"
#include "game/finale/FlyingWreckage.h"
#include "game/finale/VaultPart.h"
#include "game/fx/BlastBoard.h"
#include "game/voxels/VoxelWorld.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace Engine {
class PointLight;
}

namespace Korvane::Gameplay {

class ReactorCore;

/// The end of a fusion spire. What was cut loose hangs for a moment, shudders and spits fire, then drops into the sump and
/// bores through all that is in its way. Section after section shatters on the heap of those before it; blasts run round
/// the heap, and it bursts. From then on it throws fire and lightning while the pilot looks for the way out.
///
/// `FusionCoreSever` steps it, for the rest of the level. The fall is in this class' own file, the heap in
/// FusionCollapseHeap.cpp.
class FusionCollapse : public Component {
public:
    static constexpr float Gravity = 4, Kick = 8; ///< of the fall: metres a second², and its first speed
    static constexpr float Hold = 1.6f;           ///< seconds from the cut until it drops
    static constexpr int SliceCount = 8, ChainBlasts = 6, HeapArcs = 6, MaxRoomPieces = 18;
    static constexpr float RamDamage = 30, BlastDamage = 40, FinaleDamage = 40;

    inline static Ref<FusionCollapse> Current;

    /// All that stands under `parent` can be broken from now on.
    static FusionCollapse& Begin(Voxels::VoxelWorld& fallen, ReactorCore* core, SceneObject* parent);
    void Step(float seconds); ///< once a fixed step

    Vec3 Axis{0};            ///< of the fall, at height 0
    float Floor = 0;         ///< height of the sump's floor
    float Age = 0;           ///< seconds
    float Released = -1;     ///< its age when it dropped; below 0: it still hangs
    bool Burst = false;      ///< the heap has
    std::vector<float> Hits; ///< its age at each strike and at each blast of the finale
    Vec3 Heap() const { return {Axis.x, Floor + 9, Axis.z}; }
    int Chunks() const { return flying.Count(FlyingWreckage::Kind::Chunk); }
    Voxels::VoxelWorld* SectionAt(size_t number) const; ///< counted from below; none before they hang

private:
    struct Section : SectionPlan::Section {
        Ref<Voxels::VoxelWorld> world;
        Vec3 basePos{0};
        float darkAt = INFINITY; ///< its lamps begin to fail
        bool rammed = false, struck = false;
    };
    struct Due {
        float at; ///< age
        std::function<void()> act;
    };

    // Until it hangs
    void Survey();
    void Plan();
    void Prepare();
    void BuildSection(SectionPlan::Section&& planned);
    void Hang();
    void FailLamps(Section& section);
    // The fall
    void Shudder();
    void Release();
    void Crush() const;
    void Move(Section& section);
    void Smoulder(Section& section, Vec3 middle) const;
    void Strike(Section& section, Vec3 middle, Vec3 velocity);
    void Thunder(Vec3 at);
    void Scatter(Section& section, Vec3 from, Vec3 carried);
    void ThrowCubes(const Section& section, Vec3 from) const;
    void ThrowRubble(const Section& section, Wreckage::Cells piece, Vec3 from, Vec3 carried);
    bool AllStruck() const { return broken == static_cast<int>(sections.size()); }
    float Fallen() const { return Released < 0 ? 0 : Age - Released; }
    float Drop() const { return (Kick + 0.5f * Gravity * Fallen()) * Fallen(); }
    // The heap
    void Finale();
    void BurstOpen();
    void Erupt();
    void Arc();
    void Shrapnel(int count, float slowest, float fastest);
    RubbleQueue::Release Chunk(float slowest, float fastest);
    RubbleQueue::Release RoomFall(VaultPart::Trait part);
    void GlowFromWithin();
    // What blasts do
    void FuelBlast(Vec3 at, float size, float damage);
    void Bang(Vec3 at, float size, float damage);
    static void Carve(Vec3 at, float radius);
    void Later(float seconds, std::function<void()> act) { later.push_back({Age + seconds, std::move(act)}); }
    void DoWhatIsDue();

    Ref<Voxels::VoxelWorld> fallen; ///< hidden once its sections hang; chunks of the core are still cut from it
    Ref<ReactorCore> core;
    Ref<SceneObject> coreCarrier;       ///< the section in which the core rides
    Ref<PointLight> glow;               ///< of the core in it
    std::optional<FX::BlastBoard> halo; ///< the blast's glow, seen through dust and round falling pieces
    NearbyPilot pilot;
    std::shared_ptr<SectionPlan> plan;
    Job planning;
    std::vector<Section> sections;                    ///< lowest first
    Wreckage::Cells spire;                            ///< all cells of what fell
    std::vector<Ref<Voxels::VoxelWorld>> inWay, room; ///< what it bores through; what may come loose in the end
    std::vector<Due> later;
    RubbleQueue heavy, light; ///< large pieces, of which one a frame is made; chunks, as many as the budget allows
    FlyingWreckage flying;
    CollapseBudget::Heavy halved;

    Vec3 shudder{0};
    float spireWidth = 0, nextPop = 0, lastHit = -1, burstAt = 0, nextEruption = -1, nextArc = 0;
    int broken = 0, steps = 0;
    int64_t builtFrame = -1;
    bool hung = false, finale = false;
};

} // namespace Korvane::Gameplay
