#pragma once
#include "engine/core/Math.h"

union SDL_Event;

/// The pads that are plugged in. The one used last is what `Input::Pad` tells.
namespace Engine::Gamepads {

void Open();
void Hear(const SDL_Event& event);
void Close();

void Rumble(float low, float high); ///< of the pad used last; silence goes to all

} // namespace Engine::Gamepads
