#pragma once
#include "game/common/CommandLine.h"

namespace Korvane::DebugTools {

/// Plays the scripted keys and writes pictures of what the pilot sees. False when one could not be written.
bool RecordPictures(const CommandLine& line);

/// Flies a fixed path while firing and prints how long frames took, and where the worst one spent its time.
void MeasureFrames(const CommandLine& line);

} // namespace Korvane::DebugTools
