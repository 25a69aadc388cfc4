#pragma once
#include "engine/audio/Sound.h"
#include "game/audio/SoundId.h"
#include "game/common/Korvane.h"

namespace Korvane::Audio {

/// The game's recorded sounds: for each name one clip, or several that take turns.
///
/// The file: "KVSB", its version, how many sounds; then for each sound its number, how many clips, and each clip's
/// length and samples, mono, 16 bits, 44,100 a second; all little-endian.
class SoundBank {
public:
    static constexpr const char* ResourcePath = "KorvaneSoundBank";
    static constexpr int Rate = 44100;

    using Clips = std::vector<std::shared_ptr<AudioClip>>;
    struct Entry {
        SoundId id;
        Clips clips;
    };

    /// Throws an exception that explains the fault if the file is broken. Of two entries for one sound the later counts; an entry
    /// without clips replaces nothing.
    explicit SoundBank(std::vector<std::byte> file);
    SoundBank(const SoundBank&) = delete; // its entries point into its own file
    static std::vector<std::byte> Write(std::span<const Entry> entries);

    /// None when the bank knows no such sound.
    const Clips* Get(SoundId id);
    /// Decodes all sounds on all cores. Call it while a level loads, when no sound is due.
    void Prepare();

private:
    using Stored = std::span<const std::byte>;
    struct Sound {
        std::vector<Stored> stored; ///< until a sound is first played, or all are prepared
        Clips clips;
    };
    static const Clips& Unpack(SoundId id, Sound& sound);

    std::vector<std::byte> file;
    std::map<SoundId, Sound> lookup;
};

} // namespace Korvane::Audio
