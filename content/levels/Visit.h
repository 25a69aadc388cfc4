#pragma once
#include "game/common/CommandLine.h"

#include <optional>

namespace Korvane::Content {

inline constexpr int FramesPerSecond = 60; ///< of a visit, whatever the real clock says

/// Starts the game without window, sound card and picture, on its way to the scene named on the command line: the next frame
/// loads it, and the one after builds its level. If the arguments are wrong, it prints why and starts nothing.
std::optional<CommandLine> Visit(int count, const char* const* words);

} // namespace Korvane::Content
