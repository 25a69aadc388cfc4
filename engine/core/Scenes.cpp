#include "engine/core/Scenes.h"

#include "engine/core/Clock.h"
#include "engine/core/Hooks.h"
#include "engine/core/Log.h"
#include "engine/core/Stage.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace Engine {
namespace {

std::map<std::string, std::function<void()>, std::less<>>& Builders()
{
    static std::map<std::string, std::function<void()>, std::less<>> builders;
    return builders;
}

std::string active;
Surroundings surroundings;

struct LoadHook {
    int order;
    std::function<void()> run;
};

std::vector<LoadHook>& LoadHooks()
{
    static std::vector<LoadHook> hooks;
    return hooks;
}
std::vector<std::function<void()>>& QuitHooks()
{
    static std::vector<std::function<void()>> hooks;
    return hooks;
}

std::mutex queueing;
std::vector<std::function<void()>> queued;

} // namespace

namespace Scenes {

Event<const std::string&> Loaded;

void Register(std::string name, std::function<void()> build) { Builders()[std::move(name)] = std::move(build); }
bool Exists(std::string_view name) { return Builders().contains(name); }

std::vector<std::string> Names()
{
    std::vector<std::string> names;
    for (auto& [name, build] : Builders())
        names.push_back(name);
    return names;
}

void Load(std::string_view name)
{
    if (Exists(name))
        return Stage::The().RequestScene(std::string(name));
    Log::Error("There is no scene \"{}\". Scenes: {}.", name, fmt::join(Names(), ", "));
}

const std::string& Active() { return active; }
Surroundings& Around() { return surroundings; }

} // namespace Scenes

void Stage::LoadRequestedScene()
{
    const std::string name = std::exchange(nextScene, {});
    Clear(false);
    active = name;
    surroundings = {};
    Clock::The().sceneBegan = Clock::The().now;
    try {
        Builders().at(name)();
    } catch (const std::exception& failure) {
        Log::Error("Scene {} is incomplete: {}", name, failure.what());
    }
    Scenes::Loaded(name);
}

namespace Hooks {

void AtLoad(int order, std::function<void()> run) { LoadHooks().push_back({order, std::move(run)}); }
void AtQuit(std::function<void()> run) { QuitHooks().push_back(std::move(run)); }

void RunLoadHooks()
{
    std::stable_sort(LoadHooks().begin(), LoadHooks().end(), [](auto& a, auto& b) { return a.order < b.order; });
    for (auto& hook : LoadHooks())
        hook.run();
}
void RunQuitHooks()
{
    for (auto& run : QuitHooks())
        run();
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
        try {
            call();
        } catch (const std::exception& failure) {
            Log::Error("A queued call failed: {}", failure.what());
        }
}

} // namespace Engine
