#pragma once
#include "content/sounds/Wave.h"

#include <string>

/// Checks of finished sounds, in place of a listener.
namespace Korvane::Content {

/// How loud the loudest fifth of a second is to the ear, which hears lows weakly; decibels below full scale. A loop
/// counts as a whole.
float Loudness(const Wave& wave);

/// The fault that a listener would notice in a finished sound; empty when there is none.
std::string Complaint(const Wave& wave, float wantedLoudness);

/// How differently two sounds strike the ear, in decibels: the average over the octaves of their first blow, their body
/// and their tail. Variants of one sound lie about 3 apart.
float Difference(const Wave& a, const Wave& b);

} // namespace Korvane::Content
