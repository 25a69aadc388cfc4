#pragma once
#include "engine/audio/Mixer.h"

namespace Engine {

/// All that sounds in the game right now, and the ears that hear it.
class Soundscape {
public:
    static Soundscape& The();

    /// Moves every sound on, ends those that are over, and tells the mixer.
    void Update(float seconds);
    /// Lets go of the mixer. All sounds go on unheard, and are heard again through the next one.
    void FallSilent();

    std::shared_ptr<Mixer> mixer; ///< none: nobody hears the game
    std::vector<Ref<AudioSource>> sounding;
    std::vector<Ref<AudioListener>> ears;
    Vec3 earsPlace{0}, earsSpeed{0};
    float volume = 1;
    bool paused = false;
};

} // namespace Engine
