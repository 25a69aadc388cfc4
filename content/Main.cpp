#include "content/city/CityBlueprintMaker.h"
#include "content/levels/LevelPrint.h"
#include "content/models/ModelMaker.h"
#include "content/pictures/PuffMaker.h"
#include "content/sounds/FlightListening.h"
#include "content/sounds/SoundBankMaker.h"
#include "content/stills/WelcomeStills.h"
#include "engine/core/Log.h"
#include "engine/jobs/Jobs.h"

#include <string_view>

/// Makes the game's own data: korvane-content FOLDER
/// Takes the menu's pictures anew: korvane-content FOLDER stills
/// Measures the sounds of a flight: korvane-content listen SCENE ..., as tools/loudness does
/// Lists the contents of a level: korvane-content level FILE SCENE ...
int main(int count, char** arguments)
{
    using namespace Korvane::Content;
    if (count > 2 && std::string_view(arguments[1]) == "listen")
        return ListenToFlight(count - 1, arguments + 1);
    if (count > 3 && std::string_view(arguments[1]) == "level")
        return PrintLevel(count - 2, arguments + 2);
    const bool stills = count == 3 && std::string_view(arguments[2]) == "stills";
    if (count != 2 && !stills) {
        Engine::Log::Error("Usage: korvane-content FOLDER [stills]");
        return 2;
    }
    const std::filesystem::path folder = arguments[1];
    void (*const makers[])(const std::filesystem::path&) = {
        MakeSoundBank,
        MakeModels,
        MakePuffs,
        MakeCityBlueprint,
    };
    try {
        std::filesystem::create_directories(folder);
        if (stills)
            TakeWelcomeStills(folder);
        else
            Engine::Jobs::For(static_cast<int>(std::size(makers)), 1, [&](int i) { makers[i](folder); });
    } catch (const std::exception& fault) {
        Engine::Log::Error("Content: {}", fault.what());
        return 1;
    }
    return 0;
}
