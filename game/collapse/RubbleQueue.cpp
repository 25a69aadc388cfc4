#include "game/collapse/RubbleQueue.h"

#include "game/common/CollapseBudget.h"
#include "game/voxels/VoxelWorld.h"

#include <vector>

namespace Korvane::Gameplay {

void RubbleQueue::ThenFree(const Ref<Voxels::VoxelWorld>& broken)
{
    Add([broken]() -> Release {
        if (broken)
            broken->ReleaseNative();
        return {};
    });
}

int RubbleQueue::Work(int built, int most)
{
    using CollapseBudget::Milliseconds;
    std::vector<Release> made;
    for (const double began = Milliseconds(); !waiting.empty() && built < most && CollapseBudget::CanBuildMore(built) &&
                                              Milliseconds() - began < CollapseBudget::FrameBudgetMs;) {
        const double before = Milliseconds();
        const Build build = std::move(waiting.front());
        waiting.pop_front();
        Release release = build();
        if (!release)
            continue; // costs next to nothing
        made.push_back(std::move(release));
        ++built;
        CollapseBudget::RecordBuild(Milliseconds() - before);
    }
    if (made.empty())
        return built;
    const double before = Milliseconds();
    Voxels::VoxelWorld::FlushAllDirtyNow();
    for (const Release& release : made)
        release();
    CollapseBudget::RecordBuild(Milliseconds() - before, 0);
    return built;
}

} // namespace Korvane::Gameplay
