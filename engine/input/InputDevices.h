#pragma once

/// The frame loop's side of `Input`: where the devices are read.
namespace Engine::InputDevices {

void Open();
void Read(); ///< once a frame, before anything runs; ends with `Input::AfterInput`
void Close();

} // namespace Engine::InputDevices
