#pragma once
#include "engine/input/Input.h"
#include "game/Korvane.h"

namespace Korvane::Controls {

/// Two keys as the two ends of a stick: 1, −1, or 0 while neither or both are held.
inline float KeyAxis(Key positive, Key negative) { return static_cast<float>(Input::Held(positive)) - static_cast<float>(Input::Held(negative)); }

} // namespace Korvane::Controls
