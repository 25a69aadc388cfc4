#pragma once
#include "engine/audio/Sound.h"
#include "game/audio/SoundId.h"
#include "game/common/Korvane.h"

namespace Korvane {
namespace Audio {

/// The one way to make a sound: by its name, at a place in the world or straight in the pilot's ears. How loud, how
/// far, how often and with which variation each one plays stands in a table here, not with its callers.
///
/// Voices are made once and reused, so a storm of hits costs nothing: a sound at its limit cuts its own oldest voice.
namespace KorvaneAudio {

void PlayAt(SoundId id, Vec3 position, float volumeScale = 1, float pitchScale = 1);
/// `pan` runs from −1 (left) to 1 (right).
void Play2D(SoundId id, float pan = 0, float volumeScale = 1, float pitchScale = 1);
/// Loudness in decibels. What goes beyond full volume is heard from further away instead.
void PlayAtGain(SoundId id, Vec3 position, float gainDb, float pitchScale = 1);

/// Gives the object a looping player of its own, which ends with it. None when the sound has no clip.
AudioSource* AttachLoop(SceneObject* target, SoundId id, float volumeScale = 1);
/// The loop that lies under a whole level; `None` ends it.
void SetAmbience(SoundId id);
/// Ends every one-shot. The ambience and loops on objects go on.
void StopAll();

/// The clip to play now, for callers with a player of their own. Each call moves on to another variant.
std::shared_ptr<AudioClip> Clip(SoundId id);
/// Starts such a player somewhere in the middle of the sound's clip, so that two loops never run in step.
void StartLoop(AudioSource& player, SoundId id);
float Volume(SoundId id);

void ResetStatics();

} // namespace KorvaneAudio
} // namespace Audio

namespace KorvaneAudio = Audio::KorvaneAudio;

} // namespace Korvane
