#pragma once
#include "engine/core/Ref.h"
#include "game/common/Korvane.h"

#include <climits>
#include <deque>
#include <functional>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// The pieces into which something breaks, waiting to be made: a few a frame, as `CollapseBudget` allows. Those of one
/// frame are meshed together, and only then let go.
class RubbleQueue {
public:
    using Release = std::function<void()>;
    /// Makes one piece and returns a function that releases it once it is meshed, or an empty one if there was nothing to make.
    using Build = std::function<Release()>;

    void Add(Build build) { waiting.push_back(std::move(build)); }
    /// Frees what a broken world holds, once the pieces that were added before stand.
    void ThenFree(const Ref<Voxels::VoxelWorld>& broken);
    bool IsEmpty() const { return waiting.empty(); }
    /// Call it once a frame. Pass the number of pieces that other queues built in this frame; returns the new sum.
    int Work(int built = 0, int most = INT_MAX);

private:
    std::deque<Build> waiting;
};

} // namespace Korvane::Gameplay
