#pragma once

namespace Korvane::Content {

/// Flies an invincible pilot through a scene while it fires, and prints how loud it is for the pilot, where the sound clips, how
/// many sounds play at once, and how many of the enemies' shots stand out.
int ListenToFlight(int count, const char* const* words); ///< the words of the command line; returns the exit code

} // namespace Korvane::Content
