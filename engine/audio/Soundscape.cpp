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

void Soundscape::FallSilent()
{
    for (const Ref<AudioSource>& source : sounding)
        if (source)
            source->Silence(true);
    mixer = nullptr;
}

} // namespace Engine
