#pragma once

/// The frame loop's side of `Input`: where the devices are read.
namespace Engine::InputDevices {

void Open(bool headless);
void Read(); ///< once a frame, before anything runs; ends with `Input::AfterInput`
void Hear(); ///< what happened meanwhile, for who keeps a frame waiting: else the window would not answer
void Close();

} // namespace Engine::InputDevices
