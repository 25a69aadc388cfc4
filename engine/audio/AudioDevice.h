#pragma once
#include <vector>

/// The frame loop's side of the sound. Without a sound card everything plays into nothing, and the game can't tell.
namespace Engine::AudioDevice {

void Open(bool headless);
void Update(); ///< after the frame's last move
void Close();

/// Samples that a headless game has mixed since the last call, left and right interleaved, 44,100 a second. Recording begins
/// with the first call.
std::vector<float> Heard();

} // namespace Engine::AudioDevice
