#include "content/models/ModelMaker.h"
#include "content/pictures/PuffMaker.h"
#include "content/sounds/SoundBankMaker.h"
#include "engine/core/Log.h"
#include "engine/jobs/Jobs.h"

/// Makes the game's own data: korvane-content FOLDER
int main(int count, char** arguments)
{
    using namespace Korvane::Content;
    if (count != 2) {
        Engine::Log::Error("Usage: korvane-content FOLDER");
        return 2;
    }
    const std::filesystem::path folder = arguments[1];
    void (*const makers[])(const std::filesystem::path&) = {
        MakeSoundBank,
        MakeModels,
        MakePuffs,
    };
    try {
        std::filesystem::create_directories(folder);
        Engine::Jobs::For(static_cast<int>(std::size(makers)), 1, [&](int i) { makers[i](folder); });
    } catch (const std::exception& fault) {
        Engine::Log::Error("Content: {}", fault.what());
        return 1;
    }
    return 0;
}
