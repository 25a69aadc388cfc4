#include "game/audio/KorvaneAudio.h"

namespace Korvane::Audio::KorvaneAudio {

void PlayAt(SoundId, Vec3, float, float) {}
void Play2D(SoundId, float, float, float) {}
void PlayAtGain(SoundId, Vec3, float, float) {}
AudioSource* AttachLoop(SceneObject*, SoundId, float) { return nullptr; }
void SetAmbience(SoundId) {}
void StopAll() {}
std::shared_ptr<AudioClip> Clip(SoundId) { return nullptr; }
float Volume(SoundId) { return 1; }
void ResetStatics() {}

} // namespace Korvane::Audio::KorvaneAudio
