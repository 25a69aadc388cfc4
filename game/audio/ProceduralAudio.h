#pragma once
#include "engine/audio/Sound.h"
#include "game/common/Korvane.h"

/// Nine sounds that need no file: simple waves from fixed recipes, made on first use and the same on every run. They
/// stand in where the sound bank has no clip.
namespace Korvane::Gameplay::ProceduralAudio {

inline constexpr int Rate = 44100;

std::shared_ptr<AudioClip> HullHit();
std::shared_ptr<AudioClip> ShieldHit();
std::shared_ptr<AudioClip> Ping();
std::shared_ptr<AudioClip> EnemyShot();
std::shared_ptr<AudioClip> Boom();
std::shared_ptr<AudioClip> Pickup();
std::shared_ptr<AudioClip> LowHull();
std::shared_ptr<AudioClip> LowShield();
std::shared_ptr<AudioClip> Alarm();

// A small player for clips that have no `SoundId`.
void PlayAt(const std::shared_ptr<AudioClip>& clip, Vec3 position, float volume = 1);
void Play2D(const std::shared_ptr<AudioClip>& clip, float volume = 1);
void StopAll();

void ResetStatics();

} // namespace Korvane::Gameplay::ProceduralAudio
