#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/jobs/Jobs.h"
#include "game/collapse/NearbyPilot.h"
#include "game/collapse/RubbleQueue.h"
#include "game/collapse/SectionPlan.h"
#include "game/common/CollapseBudget.h"
#include "game/voxels/VoxelWorld.h"

#include <deque>
#include <memory>
#include <vector>

namespace Korvane::Gameplay {

class ReactorCore;

/// A whole structure comes down because its core blew: it shudders, tears along wavy seams, and its sections fall one
/// after another, break through what stands in their way and shatter on a growing heap. A last blast ends it.
///
/// Slow work is done ahead, on another thread or one piece per frame; until all sections are ready, the structure itself stays
/// in sight.
class StagedCollapse : public Component {
public:
    static constexpr float Gravity = 4; ///< of the sections: more would be over before anybody looks
    static constexpr float SectionDamage = 25, BlastDamage = 30, FinaleDamage = 40;

    inline static Ref<StagedCollapse> Current; ///< the last one that began, also once it is over

    static StagedCollapse& Begin(Voxels::VoxelWorld& structure, Vec3 centre);
    /// Hears of every core that blows: what was built to hold together around it comes down.
    static void OnCoreBlown(ReactorCore& core);

    std::vector<Ref<SceneObject>> Sections;      ///< lowest first
    std::vector<Ref<Voxels::VoxelWorld>> Rubble; ///< all loose pieces it made
    std::vector<float> Hits;                     ///< its age at each landing and at the last blast
    float Age = 0;
    bool Done = false;

    void Step(float seconds);

protected:
    void Update() override;

private:
    struct Section : SectionPlan::Section {
        Ref<Voxels::VoxelWorld> world;
        Vec3 basePos{0}, spin{0}; ///< degrees a second
        Quat baseRot{1, 0, 0, 0};
        float tearAt = 0, kick = 0, blast = 0;
        bool torn = false, broken = false, struck = false;
    };

    void Cut();
    void BuildSections();
    void Arrange();
    void TakeOver();
    float FloorBelow(float low) const;

    void Spit();
    void Move(Section& section);
    void Crush(const Section& section, Vec3 middle) const;
    void Tear(Section& section);
    void Land(Section& section, const Bounds& box, Vec3 middle, Vec3 velocity);
    void RaiseDust();
    void Shatter(const Section& section, Vec3 velocity);
    void ThrowCubes(const Section& section) const;
    void Finale();
    void Boom(Vec3 at, float size);
    void Hurt(Vec3 at, float radius, float damage) const;

    Ref<Voxels::VoxelWorld> structure;
    Vec3 centre{0};
    std::shared_ptr<SectionPlan> plan;
    Job planning;
    std::vector<Section> parts;
    std::vector<Ref<Voxels::VoxelWorld>> crushed; ///< neighbours that the sections break through
    struct Cloud {
        float at; ///< age
        Bounds from;
    };
    std::deque<Cloud> dust;
    RubbleQueue rubble;
    NearbyPilot pilot;
    CollapseBudget::Heavy heavy;

    Vec3 shudder{0};
    float ground = 0, nextSpit = 0, lastHit = 0;
    int landed = 0, steps = 0;
    bool cut = false;   ///< the plan is being made
    bool ready = false; ///< the sections have taken the structure's place
};

} // namespace Korvane::Gameplay
