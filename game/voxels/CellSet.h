#pragma once
#include "engine/physics/SolidityGrid.h"
#include "game/common/Korvane.h"

#include <bit>
#include <vector>

namespace Korvane::Voxels {

/// Some cells of a grid, chunk by chunk with a bit for each: a piece of a million cells is a few hundred parts, and rows of
/// cells can be worked on at once.
struct CellSet {
    struct Part {
        Int3 min; ///< of its chunk
        Engine::ChunkMask cells;

        /// Calls `visit(from, length)` for every unbroken stretch of cells along x.
        template <class Visit> void EachStretch(Visit&& visit) const
        {
            for (int row = 0; row < static_cast<int>(cells.size()); ++row)
                for (unsigned left = cells[row]; left;) {
                    const int x = std::countr_zero(left), length = std::countr_one(left >> x);
                    visit(min + Int3{x, row & 15, row >> 4}, length);
                    left &= ~(((1u << length) - 1) << x);
                }
        }
        /// The first and the last slice with cells along each axis.
        void Extent(Int3& first, Int3& last) const;
    };
    std::vector<Part> parts; ///< several may lie in one chunk
    int count = 0;

    template <class Visit> void Each(Visit&& visit) const
    {
        for (const Part& part : parts)
            part.EachStretch([&](Int3 from, int length) {
                for (int i = 0; i < length; ++i)
                    visit(from + Int3{i, 0, 0});
            });
    }
    void Extent(Int3& first, Int3& last) const;
};

} // namespace Korvane::Voxels
