#pragma once
#include "game/facility/FacilityLayout.h"
#include "game/voxels/VoxelPalette.h"

#include <array>
#include <optional>
#include <span>

namespace Korvane::Voxels {
class ChunkCells;
}

namespace Korvane::Facility {

/// Carves a plan out of the rock: answers for every cell of a facility's shell. What walls, doors and halls are made of is in the
/// Shell*.cpp files.
///
/// Rock near a space, or thin between two, can be dug through; the rest is bedrock.
class FacilityFill {
public:
    static constexpr size_t MostNear = 127; ///< boxes that one chunk looks at

    explicit FacilityFill(const FacilityBuilder::FacilityLayout& layout) : layout(layout) {}
    void Fill(Voxels::ChunkCells& chunk) const;

private:
    /// The boxes that matter to one chunk.
    struct Near {
        std::array<const FacilityBox*, MostNear> boxes;
        size_t count = 0;

        void Add(const FacilityBox& box)
        {
            if (count < MostNear)
                boxes[count++] = &box;
        }
        std::span<const FacilityBox* const> All() const { return {boxes.data(), count}; }
    };

    Voxels::VoxelType Sample(Vec3 p, const Near& features) const;
    /// What stands in a space there, or nothing.
    static std::optional<Voxels::VoxelType> Feature(Vec3 p, const Near& features, float depth);
    bool Diggable(Vec3 p, const Near& spaces) const;

    const FacilityBuilder::FacilityLayout& layout;
};

} // namespace Korvane::Facility
