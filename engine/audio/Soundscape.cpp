#include "engine/audio/Soundscape.h"

#include "engine/core/SceneObject.h"

namespace Engine {

Soundscape& Soundscape::The()
{
    static Soundscape* scape = new Soundscape; // outlives sources that end at exit
    return *scape;
}

void Soundscape::Update(float seconds)
{
    std::erase_if(ears, [](const Ref<AudioListener>& listener) { return !listener; });
    Quat turn = NoTurn;
    const Vec3 before = earsPlace;
    earsPlace = Zero;
    if (!ears.empty()) {
        earsPlace = ears.back()->Pose().Position();
        turn = ears.back()->Pose().Rotation();
    }
    earsSpeed = seconds > 0 ? (earsPlace - before) / seconds : Zero;

    if (mixer)
        mixer->BeginChanges(earsPlace, turn, volume);
    for (size_t i = 0; i < sounding.size(); ++i)
        if (sounding[i] && sounding[i]->IsPlaying())
            sounding[i]->Advance(seconds);
    if (mixer)
        mixer->EndChanges();
    std::erase_if(sounding, [](const Ref<AudioSource>& source) { return !source || !source->IsPlaying(); });
}

// ---- What feeds it -------------------------------------------------------------------------------------------------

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
float Volume() { return Soundscape::The().volume; }
void SetVolume(float master) { Soundscape::The().volume = std::max(master, 0.0f); }
} // namespace Audio

} // namespace Engine
