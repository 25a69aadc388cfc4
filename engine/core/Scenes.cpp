#include "engine/core/Scenes.h"

#include "engine/core/Clock.h"
#include "engine/core/Log.h"
#include "engine/core/Stage.h"

#include <map>

namespace Engine {
namespace {

std::map<std::string, std::function<void()>, std::less<>> builders;
std::string active;
Surroundings surroundings;

} // namespace

namespace Scenes {

Event<const std::string&> Loaded;

void Register(std::string name, std::function<void()> build) { builders[std::move(name)] = std::move(build); }
bool Exists(std::string_view name) { return builders.contains(name); }

std::vector<std::string> Names()
{
    std::vector<std::string> names;
    for (auto& [name, build] : builders)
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
    Log::Guard("Building scene " + name, builders.at(name));
    Log::Guard("Starting scene " + name, [&] { Scenes::Loaded(name); });
}

} // namespace Engine
