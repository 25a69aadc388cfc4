#pragma once
#include "engine/audio/Sound.h"

#include <mutex>
#include <thread>

namespace Engine {

/// Plays sounds through OpenAL. It is told what to play and is never asked for its state: the game's own clock knows how far a
/// sound has come, so that a machine without a sound card plays the same game.
class Mixer : public std::enable_shared_from_this<Mixer> {
public:
    static constexpr int Rate = 44100;

    static std::shared_ptr<Mixer> OnCard(); ///< none without a sound card
    /// Mixes only when `Mix` asks for samples, for tests and measurements.
    static std::shared_ptr<Mixer> OnRequest();
    ~Mixer();
    bool IsGone() const; ///< its card was unplugged: nothing is heard through it any more

    /// How a sound reaches the ears.
    struct Manner {
        float volume, pitch;
        Vec3 place; ///< in the world; for sounds outside the room as seen from the ears
        bool inRoom, loop;
        float nearest, farthest;
    };
    using Voice = unsigned; ///< 0 is none

    void Prepare(AudioClip& clip) { Uploaded(clip); }
    /// None when every voice is taken.
    Voice Start(const std::shared_ptr<AudioClip>& clip, float at, const Manner& manner);
    void Change(Voice voice, const Manner& manner);
    /// Gives the voice back: cut short, or after the last samples on their way to the ears have been heard.
    void End(Voice voice, const std::shared_ptr<AudioClip>& clip, bool cut);

    /// Changes between these two are heard together.
    void BeginChanges(Vec3 ears, Quat turn, float volume);
    void EndChanges();

    /// The next samples, left and right by turns. Only for a mixer that was opened `OnRequest`.
    void Mix(int count, std::vector<float>& into);

private:
    struct Device; ///< what OpenAL gave us
    struct Leaving {
        Voice voice;
        std::shared_ptr<AudioClip> clip;
        float until;
    };
    struct Stream {
        Voice voice;
        std::shared_ptr<AudioClip> clip;
        std::vector<unsigned> idle;
    };

    explicit Mixer(std::unique_ptr<Device> device);
    unsigned Uploaded(AudioClip& clip);
    void Remove(const Leaving& gone);
    void StartStream(Voice voice, const std::shared_ptr<AudioClip>& clip);
    void FeedStreams();

    std::unique_ptr<Device> device;
    std::vector<Leaving> leaving;
    std::mutex streamGate; ///< held while a stream's `fill` runs, so that none runs once its voice has ended
    std::vector<Stream> streams;
    std::jthread feeder;
};

} // namespace Engine
