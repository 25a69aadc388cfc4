#pragma once
#include "game/caves/TunnelBuilder.h"
#include "game/voxels/ChunkCells.h"

#include <array>
#include <span>

namespace Korvane::Sandbox {

/// Decides every cell of a cave's rock from the capsules near it.
struct TunnelFillJob {
    static constexpr float NoiseMargin = 1.6f; ///< how far from a capsule the noise can still move the wall

    std::span<const TunnelCapsule> capsules;
    Vec3 origin;
    float voxelSize;
    Vec3 seedOffset; ///< gives each seed rock of its own

    void Execute(Voxels::ChunkCells& chunk) const;

private:
    struct Near {
        static constexpr int Most = 127;
        std::array<int, Most> capsules;
        int count = 0;
    };
    Voxels::VoxelType Sample(Vec3 p, const Near& near) const;
};

} // namespace Korvane::Sandbox
