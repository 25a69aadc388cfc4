#pragma once
#include <vector>

/// The frame loop's side of the sound. Without a sound card everything plays into nothing, and the game can't tell.
namespace Engine::AudioDevice {

void Open(bool headless);
void Update(); ///< after the frame's last move
void Close();

/// What a headless game let the ears hear since the last call, left and right by turns, 44,100 a second. Listening
/// begins with the first call.
std::vector<float> Heard();

} // namespace Engine::AudioDevice
