#pragma once
#include "game/caves/TunnelBuilder.h"

#include <array>
#include <span>

namespace Korvane::Sandbox {

/// Decides every cell of a cave's rock from the capsules near it, chunk by chunk on all cores.
struct TunnelFillJob {
    static constexpr float NoiseMargin = 1.6f; ///< how far from a capsule the noise can still move the wall

    std::span<const TunnelCapsule> capsules;
    Int3 dims;
    Vec3 origin;
    float voxelSize;
    Vec3 seedOffset; ///< gives each seed rock of its own

    Int3 ChunkCounts() const { return (dims + 15) / 16; }
    int ChunkCount() const { return ChunkCounts().x * ChunkCounts().y * ChunkCounts().z; }
    /// Writes the chunk's 4,096 cells, x fastest, then y, then z. Cells beyond the grid stay 0.
    void Execute(int chunk, std::span<uint8_t, 4096> cells) const;

private:
    struct Near {
        static constexpr int Most = 127;
        std::array<int, Most> capsules;
        int count = 0;
    };
    Voxels::VoxelType Sample(Vec3 p, const Near& near) const;
};

} // namespace Korvane::Sandbox
