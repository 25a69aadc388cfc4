#pragma once
#include "content/sounds/Wave.h"

namespace Korvane::Content {

/// How loud the loudest fifth of a second is to the ear, which hears lows weakly; decibels below full scale. A loop
/// counts as a whole.
float Loudness(const Wave& wave);

/// Brings a sound into the bank's form: nothing below hearing, no silence behind its end, as loud as the others, and
/// no sample too high. How loud it plays against the others is the game's business.
Wave Master(Wave wave);

inline constexpr float TargetLoudness = -14, LoopLoudness = -16, Ceiling = 0.97f;

} // namespace Korvane::Content
