#pragma once
#include "game/common/CommandLine.h"

#include <optional>

namespace Korvane::Content {

inline constexpr int FramesPerSecond = 60; ///< of a visit, whatever the real clock says

/// Starts the game without window, sound card and picture, on its way to the scene that the command line names: the next frame
/// loads it, and the one after builds its level. Where the words make no sense, it says so and starts nothing.
std::optional<CommandLine> Visit(int count, const char* const* words);

} // namespace Korvane::Content
