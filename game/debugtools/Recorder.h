#pragma once
#include "game/common/CommandLine.h"

namespace Korvane::DebugTools {

/// Plays the scripted keys and writes pictures of what the pilot sees. False when one could not be written.
bool RecordPictures(const CommandLine& line);

/// Puts the craft there, or the camera where no craft flies.
void Place(const CommandLine::Pose& pose);

/// Default keys for measuring a flight.
inline constexpr const char* UsualFlight =
    "W+Mouse1:3,W+Numpad6+Mouse1:1,W+Shift:2,Mouse2:0.5,S+Numpad4+Mouse1:2,A+Mouse1:1,D+Numpad8:1,W+Numpad2+Mouse1:1";

/// Flies a fixed path while firing and prints how long frames took, and where usual and slow ones spent their time.
void MeasureFrames(const CommandLine& line);

} // namespace Korvane::DebugTools
