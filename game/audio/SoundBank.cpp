/*
 * Reads and writes the game's bank of recorded clips. The constructor checks the header and cuts
 * the file into spans without decoding a sample; Get decodes a sound when it is first asked for,
 * and Prepare decodes whatever is left and then drops the file. Both go through Unpack, which
 * changes the entry, so Get must not run beside Prepare. Write makes the layout that the
 * constructor reads, and the two must change together.
 */
#include "game/audio/SoundBank.h"

#include "engine/core/ByteReader.h"
#include "engine/jobs/Jobs.h"

namespace Korvane::Audio {
namespace {

constexpr std::string_view Mark = "KVSB";
constexpr uint32_t Version = 1;

template <class T> void Append(std::vector<std::byte>& file, const T* values, size_t count)
{
    const auto bytes = std::as_bytes(std::span(values, count));
    file.insert(file.end(), bytes.begin(), bytes.end());
}
void Append(std::vector<std::byte>& file, uint32_t number) { Append(file, &number, 1); }

} // namespace

SoundBank::SoundBank(std::vector<std::byte> from) : file(std::move(from))
{
    ByteReader in(file);
    if (in.Text(Mark.size()) != Mark)
        throw std::runtime_error("it is no sound bank");
    if (const auto version = in.Read<uint32_t>(); version != Version)
        throw std::runtime_error(fmt::format("its version is {}, not {}", version, Version));

    for (auto entries = in.Read<uint32_t>(); entries > 0; --entries) {
        const auto id = SoundId{in.Read<int32_t>()};
        if (id <= SoundId::None || id >= SoundId::End)
            throw std::runtime_error(fmt::format("it names a sound {}", static_cast<int>(id)));
        std::vector<Stored> clips;
        // The file counts samples, Take wants bytes: a clip of 44,100 samples, one second, takes
        // 88,200 bytes.
        for (auto count = in.Read<uint32_t>(); count > 0; --count)
            clips.push_back(in.Take(sizeof(int16_t) * size_t{in.Read<uint32_t>()}));
        if (!clips.empty())
            lookup[id] = {std::move(clips), {}};
    }
}

const SoundBank::Clips* SoundBank::Get(SoundId id)
{
    const auto found = lookup.find(id);
    return found == lookup.end() ? nullptr : &Unpack(id, found->second);
}

void SoundBank::Prepare()
{
    std::vector<std::pair<const SoundId, Sound>*> all;
    for (auto& entry : lookup)
        all.push_back(&entry);
    // The map can't be reached by index, hence the list of pointers. Each job has an entry of its
    // own, so no lock is needed.
    Jobs::For(static_cast<int>(all.size()), 1, [&](int i) { Unpack(all[i]->first, all[i]->second); });
    // The stored spans point into the file, so it may go only after the last of them is unpacked.
    file = {};
    for (const auto& [id, sound] : lookup)
        for (const auto& clip : sound.clips)
            Engine::Audio::Prepare(*clip);
}

const SoundBank::Clips& SoundBank::Unpack(SoundId id, Sound& sound)
{
    // The exchange leaves the list empty, so a later call skips the loop and returns the finished
    // clips.
    for (const Stored& stored : std::exchange(sound.stored, {})) {
        std::vector<int16_t> packed(stored.size() / sizeof(int16_t));
        std::memcpy(packed.data(), stored.data(), stored.size());
        std::vector<float> samples(packed.size());
        std::ranges::transform(packed, samples.begin(), [](int16_t sample) { return static_cast<float>(sample) / 32767; });
        sound.clips.push_back(
            AudioClip::Create(fmt::format("{}.{}", static_cast<int>(id), sound.clips.size()), std::move(samples), Rate));
    }
    return sound.clips;
}

std::vector<std::byte> SoundBank::Write(std::span<const Entry> entries)
{
    std::vector<std::byte> file;
    Append(file, Mark.data(), Mark.size());
    Append(file, Version);
    Append(file, static_cast<uint32_t>(entries.size()));
    for (const Entry& entry : entries) {
        Append(file, static_cast<uint32_t>(entry.id));
        Append(file, static_cast<uint32_t>(entry.clips.size()));
        for (const auto& clip : entry.clips) {
            std::vector<int16_t> samples;
            samples.reserve(clip->Samples().size());
            // Without the clamp a sample of 1.5 would become 49,150, more than 16 bits hold. Full
            // scale is 32,767 both ways, matching the division in Unpack.
            for (const float sample : clip->Samples())
                samples.push_back(static_cast<int16_t>(std::lrint(std::clamp(sample, -1.0f, 1.0f) * 32767)));
            Append(file, static_cast<uint32_t>(samples.size()));
            Append(file, samples.data(), samples.size());
        }
    }
    return file;
}

} // namespace Korvane::Audio
