#pragma once
#include "engine/core/Math.h"
#include "game/voxels/VoxelPalette.h"

#include <cstdint>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

namespace Korvane::Voxels {

/// A voxel model: its cells and some named points, such as where a muzzle sits.
struct VoxelStamp {
    struct Marker {
        std::string name;
        Vec3 position;
    };

    Int3 dims{0};
    float voxelSize = 0;
    Vec3 origin{0};              ///< of the grid's corner, in the world
    std::vector<uint8_t> voxels; ///< x fastest, then y, then z
    std::vector<Marker> markers; ///< a name may occur often; the caller decides what a position refers to

    VoxelType At(Int3 cell) const
    {
        return static_cast<VoxelType>(
            voxels[cell.x + static_cast<size_t>(dims.x) * (cell.y + static_cast<size_t>(dims.y) * cell.z)]);
    }
    /// The positions of all markers of a name, in the file's order.
    auto Markers(std::string_view name) const
    {
        return markers | std::views::filter([name](const Marker& marker) { return marker.name == name; }) |
               std::views::transform(&Marker::position);
    }
};

} // namespace Korvane::Voxels
