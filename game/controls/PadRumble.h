#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// The pad shakes with the cockpit.
namespace Korvane::Controls::PadRumble {

inline Vec2 Last{0};        ///< what the motors were told last: low and high frequency
inline bool Focused = true; ///< the game's window is in front

void Set(float shake); ///< every frame, 0 to 1.1
void Stop();
Vec2 Levels(float shake);

void StopOnQuit(); ///< once a program

} // namespace Korvane::Controls::PadRumble
