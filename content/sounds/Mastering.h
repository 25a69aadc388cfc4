#pragma once
#include "content/sounds/Wave.h"

namespace Korvane::Content {

/// Brings a sound into the bank's form: nothing below hearing, no silence behind its end, as loud as the others, and
/// no sample too high. How loud it plays against the others is the game's business.
Wave Master(Wave wave);

/// What `Master` brings it to, as `Loudness` hears it.
float WantedLoudness(const Wave& wave);

} // namespace Korvane::Content
