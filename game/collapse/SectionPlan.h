#pragma once
#include "game/collapse/Wreckage.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace Korvane::Gameplay {

/// How a structure will come down: cut along wavy seams into sections, lowest first, each with the pieces it will break
/// into. Worked out on another thread, from a copy of the structure's cells.
struct SectionPlan {
    struct Section {
        Wreckage::Cells cells;
        Int3 origin{0}; ///< the least corner of its cells
        Bounds box;     ///< of their centres, in the world
        Vec3 centre{0};
        std::vector<Vec3> seam; ///< where it sparks while it still holds: at the structure's top, or at its foot
        Wreckage::Cells edge;   ///< where it tears from its neighbours
        std::vector<Wreckage::Cells> pieces;
        Wreckage::Cells loose;

        float Width() const { return std::max(box.Size().x, box.Size().z); }
    };
    std::vector<Section> sections;
    float minY = INFINITY, maxY = -INFINITY;

    /// A structure as another thread may read it.
    struct Structure {
        std::vector<uint8_t> cells;
        Int3 dims;
        float voxelSize;
        Mat4 toWorld;
        Vec3 centre; ///< of the collapse

        static std::shared_ptr<const Structure> Copy(Voxels::VoxelWorld& world, Vec3 centre);
    };
    /// Into four to six sections, of which the lowest is the foot.
    static SectionPlan Make(const Structure& structure, uint64_t seed);

    /// How a kind of structure comes apart.
    struct Rule {
        int count;                         ///< of sections
        std::function<int(float)> section; ///< which one lies so many metres up, from 0
        std::function<float(float)> wave;  ///< metres by which the seams rise at an angle about the centre, in radians
        int cellsAPiece, fewest, most;     ///< pieces into which a section breaks
        float jagged;                      ///< see `Wreckage::Split`
        int cubes;
        bool inBlocks = false;
    };
    /// Asks for the rule once it knows how high the structure is.
    static SectionPlan Cut(const Structure& structure, uint64_t seed, const std::function<Rule(float height)>& ruleFor);
};

} // namespace Korvane::Gameplay
