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
    /// Makes one piece and answers with what lets it go once it is meshed; with nothing when there was nothing to make.
    using Build = std::function<Release()>;

    void Add(Build build) { waiting.push_back(std::move(build)); }
    /// Frees what a broken world holds, once the pieces that were added before stand.
    void ThenFree(const Ref<Voxels::VoxelWorld>& broken);
    bool IsEmpty() const { return waiting.empty(); }
    /// Once a frame. Who has more than one queue hands on how many pieces the others built; answers with the sum.
    int Work(int built = 0, int most = INT_MAX);

private:
    std::deque<Build> waiting;
};

} // namespace Korvane::Gameplay
