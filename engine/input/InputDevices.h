#pragma once

/// Reads the input devices for the frame loop.
namespace Engine::InputDevices {

void Open(bool headless);
void Read(); ///< once a frame, before anything runs; ends with `Input::AfterInput`
void Hear(); ///< collects events during a long frame, or the window would seem to hang
void Close();

} // namespace Engine::InputDevices
