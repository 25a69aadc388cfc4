#include "game/collapse/RubbleQueue.h"

#include "engine/core/Time.h"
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
    const auto milliseconds = [] { return Time::Real() * 1000; };
    std::vector<Release> made;
    for (const double began = milliseconds(); !waiting.empty() && built < most && CollapseBudget::CanBuildMore(built) &&
                                              milliseconds() - began < CollapseBudget::FrameBudgetMs;) {
        const double before = milliseconds();
        const Build build = std::move(waiting.front());
        waiting.pop_front();
        Release release = build();
        if (!release)
            continue; // costs next to nothing
        made.push_back(std::move(release));
        ++built;
        CollapseBudget::RecordBuild(milliseconds() - before);
    }
    if (made.empty())
        return built;
    const double before = milliseconds();
    Voxels::VoxelWorld::FlushAllDirtyNow();
    for (const Release& release : made)
        release();
    CollapseBudget::RecordBuild(milliseconds() - before, 0);
    return built;
}

} // namespace Korvane::Gameplay
