#include "engine/core/Hooks.h"

#include "engine/core/Log.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace Engine {
namespace {

struct LoadHook {
    int order;
    std::function<void()> run;
};

std::vector<LoadHook> loadHooks;
std::vector<std::function<void()>> quitHooks;

std::mutex queueing;
std::vector<std::function<void()>> queued;

} // namespace

namespace Hooks {

void AtLoad(int order, std::function<void()> run) { loadHooks.push_back({order, std::move(run)}); }
void AtQuit(std::function<void()> run) { quitHooks.push_back(std::move(run)); }

void RunLoadHooks()
{
    std::stable_sort(loadHooks.begin(), loadHooks.end(), [](auto& a, auto& b) { return a.order < b.order; });
    for (auto& hook : loadHooks)
        hook.run();
}

void RunQuitHooks()
{
    for (auto& run : quitHooks)
        Log::Guard("A quit hook", run);
}

} // namespace Hooks

void OnMainThread(std::function<void()> run)
{
    const std::lock_guard lock(queueing);
    queued.push_back(std::move(run));
}

void RunQueuedCalls()
{
    std::vector<std::function<void()>> calls;
    {
        const std::lock_guard lock(queueing);
        calls.swap(queued);
    }
    for (auto& call : calls)
        Log::Guard("A queued call", call);
}

} // namespace Engine
