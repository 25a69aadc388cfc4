#pragma once
#include "game/collapse/Wreckage.h"

#include <cstdint>
#include <vector>

namespace Korvane::Gameplay {

/// How a slice that broke off comes apart: along its longest side into segments, the one that lets go first in front, each
/// with the pieces that it will break into. Worked out on another thread, from a copy of the slice's cells.
struct SlicePlan {
    static constexpr float ShortestToPart = 6; ///< metres; shorter slices fall whole

    struct Segment {
        Wreckage::Cells cells;
        Int3 origin{0};                      ///< the least corner of its cells
        Wreckage::Cells edge;                ///< where it tears from its neighbours
        std::vector<Wreckage::Cells> pieces; ///< those that stay for good
        std::vector<Wreckage::Cells> crumbs; ///< the smallest piece, broken once more: they make room for later ones
        Wreckage::Cells loose;
    };
    std::vector<Segment> segments;

    /// A slice as another thread may read it.
    struct Slice {
        std::vector<uint8_t> cells;
        Int3 dims;
        float voxelSize;
        Vec3 hinge; ///< in cells

        int LongestAxis() const { return dims.x >= dims.y && dims.x >= dims.z ? 0 : dims.y >= dims.z ? 1 : 2; }
        float Length() const { return voxelSize * static_cast<float>(dims[LongestAxis()]); }
    };
    static SlicePlan Make(const Slice& slice);
};

} // namespace Korvane::Gameplay
