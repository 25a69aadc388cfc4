#pragma once

namespace Korvane::Content {

/// Builds a level and lists everything in it: name, place, and a checksum of the cells. Lists can be compared: those of two
/// processors, or from before and after a change.
int PrintLevel(int count, const char* const* words); ///< FILE SCENE, then the game's own options; returns the exit code

} // namespace Korvane::Content
