#pragma once
#include "game/common/Korvane.h"

#include <cstdint>

/// How lamps on failing power burn over time: 1 is steady. Voxels, lights and shaders follow the same curves, and so keep in
/// step.
namespace Korvane::Facility::PowerCurves {

inline constexpr float PulsePeriod = 2.2f, PulsePeak = 2.8f; ///< of the emergency lamps' beat
inline constexpr float ShockSeconds = 2.2f;

// Of the level's clock: every lamp of a level beats together.
float LampPulse(float time);
float LampSurge(float time); ///< a faulty lamp's stutter
float Stutter(float t, float period);

// Seconds since a lamp was hit; the seed tells one lamp's flicker from the next.
float Dip(float t, bool surge, uint32_t seed);
float DipLength(bool surge);
float Shock(float t, uint32_t seed);

} // namespace Korvane::Facility::PowerCurves
