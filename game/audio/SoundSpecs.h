#pragma once
#include "engine/audio/Sound.h"
#include "game/audio/SoundId.h"

namespace Korvane::Audio {

/// How one sound plays.
struct Spec {
    SoundId id;
    float volume, pitch;
    float pitchJitter, volumeJitter; ///< each play varies by up to this share, either way
    float minDistance, maxDistance;  ///< metres; both 0 for a sound without a place
    int maxVoices;                   ///< one more cuts the oldest
    float minInterval;               ///< seconds during which the sound won't repeat, however often it is asked for
    SoundId layer;                   ///< a second sound that every play starts
    std::shared_ptr<Engine::AudioClip> (*fallback)(); ///< stands in while the bank has no clip

    bool IsSpatial() const { return maxDistance > 0; }
};

/// None for `SoundId::None` and for numbers that name no sound.
const Spec* FindSpec(SoundId id);

} // namespace Korvane::Audio
