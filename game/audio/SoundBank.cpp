#include "game/audio/SoundBank.h"

#include "engine/core/ByteReader.h"

namespace Korvane::Audio {
namespace {

constexpr std::string_view Mark = "KVSB";
constexpr uint32_t Version = 1;

template <class T>
void Append(std::vector<std::byte>& file, const T* values, size_t count)
{
    const auto bytes = std::as_bytes(std::span(values, count));
    file.insert(file.end(), bytes.begin(), bytes.end());
}
void Append(std::vector<std::byte>& file, uint32_t number) { Append(file, &number, 1); }

} // namespace

SoundBank::SoundBank(std::vector<Entry> entries)
{
    for (Entry& entry : entries)
        if (!entry.clips.empty())
            lookup[entry.id] = std::move(entry.clips);
}

const SoundBank::Clips* SoundBank::Get(SoundId id) const
{
    const auto found = lookup.find(id);
    return found == lookup.end() ? nullptr : &found->second;
}

SoundBank SoundBank::Read(std::span<const std::byte> file)
{
    ByteReader in(file);
    if (in.Text(Mark.size()) != Mark)
        throw std::runtime_error("it is no sound bank");
    if (const auto version = in.Read<uint32_t>(); version != Version)
        throw std::runtime_error(fmt::format("its version is {}, not {}", version, Version));

    std::vector<Entry> entries;
    for (auto left = in.Read<uint32_t>(); left > 0; --left) {
        Entry& entry = entries.emplace_back(Entry{SoundId{in.Read<int32_t>()}, {}});
        if (entry.id <= SoundId::None || entry.id >= SoundId::End)
            throw std::runtime_error(fmt::format("it names a sound {}", static_cast<int>(entry.id)));
        const auto clips = in.Read<uint32_t>();
        for (uint32_t i = 0; i < clips; ++i) {
            const auto count = in.Read<uint32_t>();
            ByteReader samples(in.Take(size_t{count} * sizeof(int16_t)));
            std::vector<float> wave(count);
            for (float& sample : wave)
                sample = static_cast<float>(samples.Read<int16_t>()) / 32767;
            entry.clips.push_back(AudioClip::Create(fmt::format("{}.{}", static_cast<int>(entry.id), i), std::move(wave), Rate));
        }
    }
    return SoundBank(std::move(entries));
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
            for (const float sample : clip->Samples())
                samples.push_back(static_cast<int16_t>(std::lrint(std::clamp(sample, -1.0f, 1.0f) * 32767)));
            Append(file, static_cast<uint32_t>(samples.size()));
            Append(file, samples.data(), samples.size());
        }
    }
    return file;
}

} // namespace Korvane::Audio
