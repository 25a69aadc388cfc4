#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace Engine {

/// Samples that sources play. Mono, made from floats in −1..1.
class AudioClip {
public:
    static std::shared_ptr<AudioClip> Create(std::string name, std::vector<float> samples, int rate = 44100);

    /// A stream without end: `fill` writes the next samples whenever some are due. It runs on a thread of the sound's own, and
    /// never again once `Stop` has returned.
    using Fill = std::function<void(std::span<float>)>;
    static std::shared_ptr<AudioClip> Stream(std::string name, int rate, Fill fill);

    const std::string& Name() const { return name; }
    const std::vector<float>& Samples() const { return samples; }
    int Rate() const { return rate; }
    float Seconds() const { return static_cast<float>(samples.size()) / rate; }
    bool IsStream() const { return fill != nullptr; }

private:
    friend class AudioSource;
    friend class Mixer;
    struct Upload;

    AudioClip() = default;
    std::string name;
    std::vector<float> samples;
    int rate = 44100;
    Fill fill;
    std::shared_ptr<Upload> upload; ///< the copy that the sound library plays from
};

/// Plays one clip at a time, in the room or straight in the ears. Fields act at once, also on a playing sound; only a
/// new clip waits for the next `Play`.
///
/// When its object falls asleep, a one-shot ends, while a loop is silent until the object wakes.
class AudioSource : public Component {
public:
    std::shared_ptr<AudioClip> clip;
    float volume = 1, pitch = 1;
    float pan = 0; ///< −1 left .. 1 right, for sounds outside the room
    bool loop = false;
    bool inRoom = true;                ///< heard from the object's place; false: the same everywhere
    float nearest = 1, farthest = 500; ///< full up to `nearest`, then falling with 1/distance, held from `farthest` on
    float doppler = 0;                 ///< 1: as in air
    bool ignoresPause = false;

    void Play(); ///< from the start, or from where `Seek` has set it; what still plays is cut
    void Stop();
    bool IsPlaying() const; ///< paused ones count as playing
    float Time() const;
    void Seek(float seconds);

    AudioSource();
    ~AudioSource() override;

protected:
    void Disabled() override;
    void Destroyed() override { Stop(); } // at once: the owner of `fill` may be destroyed in this frame

private:
    friend class Soundscape;
    struct Playback;

    void Advance(float seconds);
    void Silence(bool cut);

    std::unique_ptr<Playback> playback;
    float startAt = 0;
};

/// The listener. If there are several, the last one made counts; if there is none, sounds are heard from the world's origin.
class AudioListener : public Component {
protected:
    void Enabled() override;
    void Disabled() override;
};

namespace Audio {
void SetPaused(bool paused); ///< all sources but those that ignore it
bool IsPaused();
void SetVolume(float master);
/// Uploads a clip to the sound card now. Otherwise its first `Play` would, which takes milliseconds for a long clip.
void Prepare(AudioClip& clip);
} // namespace Audio

} // namespace Engine
