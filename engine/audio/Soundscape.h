#pragma once
#include "engine/audio/Mixer.h"

namespace Engine {

/// All sounds that are playing, and the listener.
class Soundscape {
public:
    static Soundscape& The();

    /// Advances every sound, ends those that are over, and updates the mixer.
    void Update(float seconds);
    /// Detaches the mixer. All sounds go on unheard, and are audible again through the next one.
    void FallSilent();

    std::shared_ptr<Mixer> mixer; ///< null: nothing is audible
    std::vector<Ref<AudioSource>> sounding;
    std::vector<Ref<AudioListener>> ears;
    Vec3 earsPlace{0}, earsSpeed{0};
    float volume = 1;
    bool paused = false;
};

} // namespace Engine
