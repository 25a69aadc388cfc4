#pragma once

/// The frame loop's side of the sound. Without a sound card everything plays into nothing.
namespace Engine::AudioDevice {

void Open(bool headless);
void Update(); ///< after the frame's last move
void Close();

} // namespace Engine::AudioDevice
