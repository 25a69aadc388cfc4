#include "engine/app/App.h"
#include "engine/core/Random.h"
#include "engine/core/Scenes.h"
#include "game/Game.h"
#include "game/scenes/LevelScenes.h"

#include <algorithm>
#include <random>

/// korvane [-scene NAME]
int main(int count, char** words)
{
    using namespace Engine;
    App::Options options;
    options.arguments.assign(words + 1, words + count);

    Korvane::Register();
    App::Start(options);
    EffectRandom().Seed(std::random_device{}()); // no two evenings begin with the same planet
    const auto wish = std::find(options.arguments.begin(), options.arguments.end(), "-scene");
    const bool named = options.arguments.end() - wish > 1 && Scenes::Exists(wish[1]);
    if (wish != options.arguments.end() && !named)
        Scenes::Load(wish + 1 == options.arguments.end() ? "" : wish[1]); // says which scenes there are
    Scenes::Load(named ? wish[1] : Korvane::Levels::FirstScene);
    App::Run();
    App::Stop();
    return App::ExitCode();
}
