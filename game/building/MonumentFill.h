#pragma once
#include "game/building/MonumentKit.h"

namespace Korvane::Voxels {
class ChunkCells;
}

namespace Korvane::Monuments {

/// A kit laid out on a grid of cells, ready to answer for each of them: solid or air, and of what.
class MonumentFill {
public:
    static constexpr size_t MostNear = 127; ///< shapes that one chunk looks at

    MonumentFill(const MonumentKit& kit, Vec3 position, Quat rotation, float voxelSize, bool alignGrid, bool clipGround);

    Vec3 WorldPosition() const { return worldPosition; }
    Quat WorldRotation() const { return worldRotation; }
    Int3 Dims() const { return dims; }
    int64_t VoxelCount() const { return static_cast<int64_t>(dims.x) * dims.y * dims.z; }

    void Fill(Voxels::ChunkCells& chunk) const;

private:
    using VoxelType = Voxels::VoxelType;

    struct Prim {
        Mat4 toLocal; ///< from the grid's frame
        Vec3 boundsMin, boundsMax;
        const MonumentKit::Entry* entry;
    };
    VoxelType Sample(Vec3 p, std::span<const Prim* const> near) const;

    std::vector<Prim> prims;
    Vec3 worldPosition{0}, origin{0}; ///< `origin`: the grid's lowest corner, from the kit's place along the grid's axes
    Quat worldRotation{1, 0, 0, 0};
    Int3 dims{1};
    float voxelSize;
};

} // namespace Korvane::Monuments
