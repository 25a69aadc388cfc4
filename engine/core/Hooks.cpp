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

/// Some hooks are added before `main`, when this file's own variables may not be constructed yet.
std::vector<LoadHook>& LoadHooks()
{
    static std::vector<LoadHook> hooks;
    return hooks;
}
std::vector<std::function<void()>> quitHooks;

std::mutex queueing;
std::vector<std::function<void()>> queued;

} // namespace

namespace Hooks {

void AtLoad(int order, std::function<void()> run) { LoadHooks().push_back({order, std::move(run)}); }
void AtQuit(std::function<void()> run) { quitHooks.push_back(std::move(run)); }

void RunLoadHooks()
{
    std::ranges::stable_sort(LoadHooks(), {}, &LoadHook::order);
    for (auto& hook : LoadHooks())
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
