#pragma once
#include "game/voxels/VoxelStamp.h"
#include "game/voxels/VoxelWorld.h"

/// Finds the cells of a model that are joined to the first ones by a chain of shared faces. Cells are indices into the model's
/// grid.
template <class Begins, class Carries>
std::vector<bool> JoinedCells(const Korvane::Voxels::VoxelStamp& stamp, Begins&& begins, Carries&& carries)
{
    using Engine::Int3;
    std::vector<bool> joined(stamp.voxels.size());
    std::vector<Int3> edge;
    const auto visit = [&](Int3 cell) {
        const size_t at = cell.x + static_cast<size_t>(stamp.dims.x) * (cell.y + static_cast<size_t>(stamp.dims.y) * cell.z);
        if (joined[at] || !stamp.voxels[at] || !carries(cell))
            return;
        joined[at] = true;
        edge.push_back(cell);
    };
    for (int z = 0; z < stamp.dims.z; ++z)
        for (int y = 0; y < stamp.dims.y; ++y)
            for (int x = 0; x < stamp.dims.x; ++x)
                if (begins(Int3{x, y, z}))
                    visit({x, y, z});
    while (!edge.empty()) {
        const Int3 cell = edge.back();
        edge.pop_back();
        for (const Int3 step : Korvane::Voxels::VoxelWorld::SixNeighborSteps)
            if (const Int3 next = cell + step;
                glm::all(glm::greaterThanEqual(next, Int3{0})) && glm::all(glm::lessThan(next, stamp.dims)))
                visit(next);
    }
    return joined;
}

template <class Begins> std::vector<bool> JoinedCells(const Korvane::Voxels::VoxelStamp& stamp, Begins&& begins)
{
    return JoinedCells(stamp, begins, [](Engine::Int3) { return true; });
}
