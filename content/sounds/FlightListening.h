#pragma once

namespace Korvane::Content {

/// Flies through a scene while firing, as one who can't die, and prints what a pilot hears of it: how loud it is, where it
/// goes over full scale, how many sounds share the ears, and how many of the enemies' shots stand out.
int ListenToFlight(int count, const char* const* words); ///< the words of the command line; returns the exit code

} // namespace Korvane::Content
