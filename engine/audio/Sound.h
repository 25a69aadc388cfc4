#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace Engine {

/// Samples that sources play. Mono, made from floats in −1..1.
class AudioClip {
public:
    static std::shared_ptr<AudioClip> Create(std::string name, std::vector<float> samples, int rate = 44100);

    const std::string& Name() const { return name; }
    const std::vector<float>& Samples() const { return samples; }
    int Rate() const { return rate; }
    float Seconds() const { return static_cast<float>(samples.size()) / rate; }
    ~AudioClip();

private:
    friend class AudioSource;
    AudioClip() = default;
    std::string name;
    std::vector<float> samples;
    int rate = 44100;
    unsigned buffer = 0;
};

/// Plays one clip at a time, in the room or straight in the ears. Fields act at once, also on a playing sound.
class AudioSource : public Component {
public:
    std::shared_ptr<AudioClip> clip;
    float volume = 1, pitch = 1;
    float pan = 0;          ///< −1 left .. 1 right, for sounds outside the room
    bool loop = false;
    bool inRoom = true;     ///< heard from the object's place; false: the same everywhere
    float nearest = 1, farthest = 500; ///< full up to `nearest`, then falling with 1/distance, held from `farthest` on
    float doppler = 0;
    bool ignoresPause = false;

    void Play();
    void Stop();
    bool IsPlaying() const; ///< paused ones count as playing
    float Time() const;
    void Seek(float seconds);

    AudioSource();
    ~AudioSource() override;

protected:
    void LateUpdate() override;
    void Disabled() override;

private:
    struct Voice;
    std::unique_ptr<Voice> voice;
};

/// The ears: the last one made wins.
class AudioListener : public Component {
protected:
    void Enabled() override;
    void Disabled() override;
};

/// Sound that is made while it plays: hand over blocks of samples from any thread.
class AudioStream {
public:
    AudioStream(AudioSource& through, int rate);
    ~AudioStream();
    void Feed(std::span<const float> samples);
    float Buffered() const; ///< seconds not yet heard

private:
    struct State;
    std::shared_ptr<State> state;
};

namespace Audio {
void SetPaused(bool paused); ///< all sources but those that ignore it
bool IsPaused();
float Volume();
void SetVolume(float master);
} // namespace Audio

} // namespace Engine
