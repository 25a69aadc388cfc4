#include "content/levels/Visit.h"

#include "engine/app/App.h"
#include "engine/core/Scenes.h"
#include "game/Game.h"
#include "game/levels/LevelScenes.h"

#include <stdexcept>

namespace Korvane::Content {

using namespace Engine;

std::optional<CommandLine> Visit(int count, const char* const* words)
{
    Korvane::Register();
    CommandLine line;
    try {
        line = CommandLine::Parse(count, words);
        if (!Scenes::Exists(line.scene))
            throw std::invalid_argument(fmt::format("there is no scene \"{}\"", line.scene));
    } catch (const std::invalid_argument& fault) {
        fmt::print(stderr, "Not understood: {}.\n", fault.what());
        return std::nullopt;
    }
    App::Options options;
    options.headless = true;
    options.draw = false;
    options.frameSeconds = 1.0f / FramesPerSecond;
    options.arguments = line.all;
    App::Start(options);
    Levels::WantedSeed = line.seed;
    if (line.planet || line.sector)
        Levels::StartAt(line.planet.value_or(1), line.sector.value_or(1));
    Scenes::Load(line.scene);
    return line;
}

} // namespace Korvane::Content
