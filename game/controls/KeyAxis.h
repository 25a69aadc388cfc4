#pragma once
#include "engine/input/Input.h"
#include "game/common/Korvane.h"

namespace Korvane::Controls {

/// Two keys as the two ends of a stick: 1, −1, or 0 while neither or both are held.
inline float KeyAxis(Key positive, Key negative) { return Input::Held(positive) - Input::Held(negative); }

} // namespace Korvane::Controls
