#pragma once
#include "game/voxels/VoxelPalette.h"
#include "game/voxels/VoxelStore.h"

#include <array>
#include <cstdint>
#include <vector>

namespace Korvane::Voxels {

/// The coarse grid in which light spreads through a level's air.
struct LightGrid {
    Int3 dims{0};
    Vec3 origin{0};     ///< of its lowest corner
    float cellSize = 1; ///< metres
    std::vector<uint16_t> solidCounts, sampleCounts;
    std::vector<Vec3> seedLight; ///< what emitters throw into each cell
    std::vector<uint8_t> opaque;
    std::vector<Vec3> lightA, lightB;            ///< the finished light is in A
    std::vector<uint32_t> shown;                 ///< the same as surfaces show it, see `Spill.glsl`
    std::vector<std::array<uint32_t, 4>> texels; ///< of each cell and the next ones along x, y and both

    void Resize(Int3 to);
    int Idx(int x, int y, int z) const { return x + dims.x * (y + dims.y * z); }
    int Idx(Int3 c) const { return Idx(c.x, c.y, c.z); }
    bool Has(Int3 c) const { return glm::all(glm::greaterThanEqual(c, Int3{0})) && glm::all(glm::lessThan(c, dims)); }
};

/// A part of the grid: first cell and cells along each axis. The jobs below run slice by slice over its z axis; each
/// writes only the cells of its own slice.
struct LightBox {
    Int3 min{0}, size{0};
};

struct ClearLightBoxJob {
    LightGrid& grid;
    LightBox box;
    void Execute(int bz) const;
};

/// Samples one world's cells: how solid each cell of the grid is, and what the emitters beside its air throw in.
struct StampWorldLightJob {
    LightGrid& grid;
    LightBox range; ///< the world's part of the box
    VoxelStore::Reader voxels;
    const std::vector<Vec4>& giPalette; ///< light by material; w is 0 for what doesn't emit
    Mat4 worldToVoxel{1};               ///< from a place in the level, as the world was built, to its cells
    bool axisAligned = false;           ///< then origin and cell size say the same, without the matrix
    Vec3 worldOrigin{0};
    float invVoxelSize = 4, emissionScale = 1;
    bool outsideSolid = false;
    int subSteps = 2; ///< samples along each axis of a grid cell

    void Execute(int wz) const;

private:
    struct Emission {
        Vec3 sum{0};
        int hits = 0;
    };
    struct Samples {
        int count = 0, solid = 0;
        Emission emission;
    };
    void Sample(Vec3 place, Samples& taken) const;
    void AccumulateNeighborEmit(Int3 cell, Emission& emission) const;
};

/// Turns the samples into open and opaque cells, and starts the light with the seeds.
struct FinalizeLightSeedsJob {
    LightGrid& grid;
    LightBox box;
    void Execute(int bz) const;
};

/// One step of light into neighbouring open cells.
struct PropagateVoxelLightJob {
    static constexpr float DecayFace = 0.82f, DecayDiag = 0.755f;
    LightGrid& grid;
    LightBox box;
    const std::vector<Vec3>& src;
    std::vector<Vec3>& dst;
    void Execute(int bz) const;
};

/// Evens the light out and lets solid cells show what the air before them has, so that surfaces read it.
struct SmoothAndPackLightJob {
    LightGrid& grid;
    LightBox box;
    const std::vector<Vec3>& light;
    void Execute(int bz) const;
};

} // namespace Korvane::Voxels
