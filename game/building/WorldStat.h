#pragma once
#include "engine/core/Math.h"
#include "engine/core/Time.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Monuments {

/// Milliseconds of real time that a step of building took.
inline int64_t MsSince(double began) { return static_cast<int64_t>(1000 * (Time::Real() - began)); }

/// The cost of building one world of a monument.
struct WorldStat {
    std::string name;
    float voxelSize = 0;
    Int3 dims{0};
    int64_t voxels = 0, ms = 0;
    int triangles = 0;
    bool alignedGrid = false;
    int64_t faces = 0, glowFaces = 0; ///< 0 unless they were counted

    static WorldStat Of(const Voxels::VoxelWorld& world, std::string name, int64_t ms, bool aligned, bool countFaces);
};

/// The cost of all worlds of a level.
struct WorldStats {
    std::vector<WorldStat> worlds;

    int64_t TotalVoxels() const { return Sum(&WorldStat::voxels); }
    int64_t TotalTriangles() const { return Sum(&WorldStat::triangles); }
    int64_t TotalFaces() const { return Sum(&WorldStat::faces); }
    int64_t TotalGlowFaces() const { return Sum(&WorldStat::glowFaces); }

private:
    template <class T> int64_t Sum(T WorldStat::*field) const
    {
        int64_t sum = 0;
        for (const WorldStat& world : worlds)
            sum += world.*field;
        return sum;
    }
};

} // namespace Korvane::Monuments
