#pragma once

/// How the pad feels.
namespace Korvane::Controls::PadTuning {

inline constexpr float TurnRate = 170; ///< degrees a second at full right stick
inline constexpr float Curve = 1.8f;   ///< above 1: finer aim around the centre
inline bool InvertY = false;
inline bool Vibration = true;

} // namespace Korvane::Controls::PadTuning
