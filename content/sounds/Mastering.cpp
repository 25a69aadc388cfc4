#include "content/sounds/Mastering.h"

#include <numeric>

namespace Korvane::Content {
namespace {

constexpr float Lowest = 28; ///< hertz; below it a sound only costs room
constexpr float Inaudible = 0.001f;
constexpr size_t Fade = Rate / 100;

/// Turns peaks down just around them, so that what lies between keeps its strength.
void Limit(Wave& wave)
{
    constexpr int Reach = Rate / 250;
    const auto count = static_cast<int>(wave.samples.size());
    std::vector<float> gain(wave.samples.size(), 1);
    for (int i = 0; i < count; ++i) {
        const float level = std::abs(wave.samples[static_cast<size_t>(i)]);
        if (level <= Ceiling)
            continue;
        for (int near = -Reach; near <= Reach; ++near) {
            const int at = wave.endless ? (i + near + count) % count : std::clamp(i + near, 0, count - 1);
            const float share = 1 - std::abs(static_cast<float>(near)) / Reach;
            gain[static_cast<size_t>(at)] = std::min(gain[static_cast<size_t>(at)], 1 - (1 - Ceiling / level) * Engine::Smooth(share));
        }
    }
    for (size_t i = 0; i < wave.samples.size(); ++i)
        wave.samples[i] *= gain[i];
}

void TrimEnd(Wave& wave)
{
    float loudest = 0;
    for (const float sample : wave.samples)
        loudest = std::max(loudest, std::abs(sample));
    while (wave.samples.size() > 2 * Fade && std::abs(wave.samples.back()) < Inaudible * loudest)
        wave.samples.pop_back();
    for (size_t i = 0; i < Fade; ++i)
        wave.samples[wave.samples.size() - 1 - i] *= Engine::Smooth(static_cast<float>(i) / Fade);
}

} // namespace

float Loudness(const Wave& wave)
{
    Wave heard = wave, bright = wave;
    heard.Mix(bright.HighPass(1500), 0, 0.6f).HighPass(60);
    const size_t window = wave.endless ? heard.samples.size() : Rate / 5;
    double energy = 0, most = 0;
    for (size_t i = 0; i < heard.samples.size(); ++i) {
        energy += heard.samples[i] * heard.samples[i];
        if (i >= window)
            energy -= heard.samples[i - window] * heard.samples[i - window];
        most = std::max(most, energy);
    }
    return 10 * std::log10(static_cast<float>(most / static_cast<double>(window)) + 1e-9f);
}

Wave Master(Wave wave)
{
    wave.HighPass(Lowest);
    if (!wave.endless)
        TrimEnd(wave);
    const float target = wave.endless ? LoopLoudness : TargetLoudness;
    for (int pass = 0; pass < 3; ++pass) { // limiting takes some loudness away again
        wave *= std::pow(10.0f, (target - Loudness(wave)) / 20);
        Limit(wave);
    }
    return wave;
}

} // namespace Korvane::Content
