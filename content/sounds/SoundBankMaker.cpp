#include "content/sounds/SoundBankMaker.h"

#include "content/sounds/Mastering.h"
#include "content/sounds/Recipes.h"
#include "engine/jobs/Jobs.h"
#include "game/audio/SoundBank.h"

#include <fstream>

namespace Korvane::Content {

using Audio::SoundBank;

void MakeSoundBank(const std::filesystem::path& folder)
{
    struct Task { const Recipe* recipe; int variant; Wave wave; };
    std::vector<Task> tasks;
    for (const auto& recipes : {WeaponSounds(), ShipSounds(), WorldSounds(), EnemySounds(), InterfaceSounds()})
        for (const Recipe& recipe : recipes)
            for (int variant = 0; variant < recipe.variants; ++variant)
                tasks.push_back({&recipe, variant, Wave(0)});

    Engine::Jobs::For(static_cast<int>(tasks.size()), 1, [&](int i) {
        Task& task = tasks[static_cast<size_t>(i)];
        Random dice(static_cast<uint64_t>(task.recipe->id) * 100 + static_cast<uint64_t>(task.variant));
        task.wave = Master(task.recipe->make(dice));
    });

    std::map<SoundId, SoundBank::Entry> entries;
    for (Task& task : tasks) {
        SoundBank::Entry& entry = entries[task.recipe->id];
        entry.id = task.recipe->id;
        entry.clips.push_back(Engine::AudioClip::Create("", std::move(task.wave.samples), Rate));
    }
    std::vector<SoundBank::Entry> ordered;
    for (auto& [id, entry] : entries)
        ordered.push_back(std::move(entry));
    const std::vector<std::byte> bank = SoundBank::Write(ordered);
    std::ofstream out(folder / (std::string(SoundBank::ResourcePath) + ".bank"), std::ios::binary);
    out.write(reinterpret_cast<const char*>(bank.data()), static_cast<std::streamsize>(bank.size()));
    if (!out.flush())
        throw std::runtime_error("the sound bank could not be written");
}

} // namespace Korvane::Content
