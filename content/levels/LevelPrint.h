#pragma once

namespace Korvane::Content {

/// Builds a level and lists all that it consists of: name, place, and a check sum of the cells. Lists can be compared: those of
/// two processors, or from before and after a change.
int PrintLevel(int count, const char* const* words); ///< FILE SCENE and what the game takes, too; returns the exit code

} // namespace Korvane::Content
