#include "engine/audio/Sound.h"

#include "engine/audio/Soundscape.h"

namespace Engine {

std::shared_ptr<AudioClip> AudioClip::Create(std::string name, std::vector<float> samples, int rate)
{
    std::shared_ptr<AudioClip> clip(new AudioClip);
    clip->name = std::move(name);
    clip->samples = std::move(samples);
    clip->rate = rate;
    return clip;
}

std::shared_ptr<AudioClip> AudioClip::Stream(std::string name, int rate, Fill fill)
{
    std::shared_ptr<AudioClip> clip = Create(std::move(name), {}, rate);
    clip->fill = std::move(fill);
    return clip;
}

void AudioListener::Enabled() { Soundscape::The().ears.push_back(*this); }
void AudioListener::Disabled()
{
    std::erase_if(Soundscape::The().ears, [this](const Ref<AudioListener>& listener) { return listener == this; });
}

namespace Audio {
void SetPaused(bool paused) { Soundscape::The().paused = paused; }
bool IsPaused() { return Soundscape::The().paused; }
void SetVolume(float master) { Soundscape::The().volume = std::max(master, 0.0f); }
void Prepare(AudioClip& clip)
{
    if (Mixer* mixer = clip.IsStream() ? nullptr : Soundscape::The().mixer.get())
        mixer->Prepare(clip);
}
} // namespace Audio

} // namespace Engine
