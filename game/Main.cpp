#include "engine/app/App.h"
#include "engine/core/Log.h"
#include "engine/core/Random.h"
#include "engine/core/Scenes.h"
#include "game/common/CommandLine.h"
#include "game/debugtools/Recorder.h"
#include "game/Game.h"
#include "game/levels/LevelScenes.h"

#include <cstdlib>
#include <filesystem>
#include <random>

using namespace Engine;

namespace {

std::string SettingsFile()
{
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    const std::filesystem::path folder = data && *data   ? data
                                         : home && *home ? std::filesystem::path(home) / ".local/share"
                                                         : ".";
    return (folder / "korvane/settings.db").string();
}

int Play(const Korvane::CommandLine& line)
{
    const bool tool = !line.picture.empty() || line.frametimes;
    Korvane::Register();
    const std::string scene = line.scene.empty() ? Korvane::Levels::FirstScene : line.scene;
    if (!Scenes::Exists(scene)) {
        Log::Error("There is no scene \"{}\". Scenes: {}.", scene, fmt::join(Scenes::Names(), ", "));
        return 2;
    }

    App::Options options;
    options.width = line.size.x;
    options.height = line.size.y;
    options.fullscreen = line.fullscreen;
    options.headless = tool;
    options.frameSeconds = line.picture.empty() ? 0 : 1.0f / 60; // pictures repeat, however long a frame takes here
    options.scale = line.picture.empty() || line.scale > 0 ? line.scale : 1;
    options.settingsFile = tool ? "" : SettingsFile();
    options.arguments = line.all;
    App::Start(options);
    if (!App::IsDrawing()) {
        App::Stop();
        return 1;
    }
    if (!tool)
        EffectRandom().Seed(std::random_device{}()); // no two evenings begin with the same planet
    Scenes::Load(scene);

    int code = 0;
    if (!line.picture.empty())
        code = Korvane::DebugTools::RecordPictures(line) ? 0 : 1;
    else if (line.frametimes)
        Korvane::DebugTools::MeasureFrames(line);
    else
        App::Run();
    App::Stop();
    return code ? code : App::ExitCode();
}

} // namespace

int main(int count, char** words)
{
    try {
        return Play(Korvane::CommandLine::Parse(count, words));
    } catch (const std::exception& failure) {
        Log::Error("{}", failure.what());
        App::Stop(); // or the render thread would draw on while the process goes
        return 2;
    }
}
