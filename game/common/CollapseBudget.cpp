#include "game/common/CollapseBudget.h"

#include "engine/core/Hooks.h"
#include "engine/core/Time.h"

#include <utility>

namespace Korvane::Gameplay::CollapseBudget {
namespace {

int64_t trackedFrame = -1;
int built = 0;
double spentMsThisFrame = 0;
int heavyCollapses = 0;

void SyncPlayFrame()
{
    if (trackedFrame == Engine::Time::Frame())
        return;
    trackedFrame = Engine::Time::Frame();
    built = 0;
    spentMsThisFrame = 0;
}

} // namespace

bool IsHeavyCollapseActive() { return heavyCollapses > 0; }

bool CanBuildMore(int builtInCurrentStep)
{
    SyncPlayFrame();
    return builtInCurrentStep == 0 || (built < MaxPiecesPerFrame && spentMsThisFrame < FrameBudgetMs);
}

void RecordBuild(double elapsedMs, int count)
{
    SyncPlayFrame();
    built += count;
    spentMsThisFrame += elapsedMs;
}

int BuiltThisFrame()
{
    SyncPlayFrame();
    return built;
}

double Milliseconds() { return CountsTime ? Engine::Time::Real() * 1000 : 0; }

void ResetStatics()
{
    trackedFrame = -1;
    built = 0;
    spentMsThisFrame = 0;
}
static const Engine::Hooks::Anew atLoad(ResetStatics);

Heavy::Heavy() { ++heavyCollapses; }

void Heavy::End()
{
    if (std::exchange(running, false))
        --heavyCollapses;
}

} // namespace Korvane::Gameplay::CollapseBudget
