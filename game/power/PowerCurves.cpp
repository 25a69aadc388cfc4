#include "game/power/PowerCurves.h"

#include "engine/core/Math.h"

namespace Korvane::Facility {
namespace {

constexpr float Surge = 0.8f, Stammer = 0.9f; ///< seconds
constexpr float Weak = 0.12f;

float Phase(float t, float period) { return t - std::floor(t / period) * period; }

/// 0 to 3: which of a few levels a lamp has for the next 28th of a second.
uint32_t Jitter(float t, uint32_t seed)
{
    constexpr float Rate = 28;
    return (seed + 3 * static_cast<uint32_t>(t * Rate) - 1) % 4;
}

} // namespace

float PowerCurves::Stutter(float t, float period)
{
    constexpr float Seconds = 0.6f;
    constexpr int Pattern = 0b1011001010; // by sixteenths of a second
    const float x = Phase(t, period);
    return x < Seconds && Pattern >> static_cast<int>(16 * x) & 1 ? Weak : 1;
}

float PowerCurves::LampSurge(float time) { return Stutter(time, 3.7f) * Stutter(time + 1.9f, 9.3f); }

float PowerCurves::LampPulse(float time)
{
    constexpr float Risen = 0.18f, Fallen = 0.8f;
    const float p = Phase(time, PulsePeriod) / PulsePeriod;
    if (p < Risen)
        return PulsePeak * Smooth(p / Risen);
    const float left = 1 - (p - Risen) / (Fallen - Risen);
    return p < Fallen ? PulsePeak * left * std::sqrt(left) : 0;
}

float PowerCurves::DipLength(bool surge) { return surge ? Surge + Stammer : Stammer; }

float PowerCurves::Dip(float t, bool surge, uint32_t seed)
{
    constexpr float Dark = 0.05f, Levels[] = {Dark, 0.35f, 1, 1};
    if (t < 0 || t >= DipLength(surge))
        return 1;
    if (surge && t < Surge) {
        const float rise = t / Surge;
        return 1 + 1.1f * rise * rise * rise;
    }
    const float flicker = surge ? t - Surge : t;
    return flicker < 1 / 28.0f || (flicker > 0.3f && flicker < 0.575f) ? Dark : Levels[Jitter(flicker, seed)];
}

float PowerCurves::Shock(float t, uint32_t seed)
{
    constexpr float Dark = 0.02f, Levels[] = {Dark, 0.3f, 2, 1};
    if (t < 0 || t >= ShockSeconds)
        return 1;
    const bool out = t < 0.14f || (t > 0.5f && t < 0.8f) || (t > 1.15f && t < 1.3f) || (t > 1.65f && t < 1.95f);
    return out ? Dark : Levels[Jitter(t, seed)];
}

} // namespace Korvane::Facility
