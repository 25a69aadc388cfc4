#include "content/sounds/Listening.h"

#include "content/sounds/Fourier.h"

#include <array>
#include <bit>
#include <fmt/format.h>

namespace Korvane::Content {
namespace {

float Decibels(double energy) { return 10 * std::log10(static_cast<float>(energy) + 1e-9f); }

float Energy(std::span<const float> samples)
{
    double energy = 0;
    for (const float sample : samples)
        energy += sample * sample;
    return static_cast<float>(energy / static_cast<double>(std::max<size_t>(1, samples.size())));
}

/// A jump at a loop's seam that is harder than any other in it makes the repetition audible.
bool ClicksAtItsSeam(const std::vector<float>& samples)
{
    float hardest = 0;
    for (size_t i = 1; i < samples.size(); ++i)
        hardest = std::max(hardest, std::abs(samples[i] - samples[i - 1]));
    return std::abs(samples.front() - samples.back()) > hardest;
}

constexpr size_t Octaves = 8, Moments = 3;
using Impression = std::array<float, Octaves * Moments>;

Impression Impress(const Wave& wave)
{
    constexpr float Lowest = 60; // hertz
    constexpr std::array<float, Moments + 1> Bounds{0, 0.06f, 0.4f, 2};
    Impression impression;
    for (size_t moment = 0; moment < Moments; ++moment) {
        const auto from = static_cast<size_t>(Bounds[moment] * Rate), to = static_cast<size_t>(Bounds[moment + 1] * Rate);
        std::vector<std::complex<float>> values(std::bit_ceil(to - from));
        for (size_t i = from; i < std::min(to, wave.samples.size()); ++i)
            values[i - from] = wave.samples[i];
        FourierTransform(values);
        std::array<double, Octaves> energy{};
        for (size_t i = 1; i < values.size() / 2; ++i) {
            const float octave = std::log2(static_cast<float>(i) * Rate / static_cast<float>(values.size()) / Lowest);
            if (octave >= 0 && octave < Octaves)
                energy[static_cast<size_t>(octave)] += std::norm(values[i]);
        }
        for (size_t octave = 0; octave < Octaves; ++octave) // per second; parts 50 dB below the peak are inaudible
            impression[moment * Octaves + octave] =
                std::max(Decibels(energy[octave] / static_cast<double>(values.size() * (to - from))), -65.0f);
    }
    return impression;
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
    return Decibels(most / static_cast<double>(window));
}

std::string Complaint(const Wave& wave, float wantedLoudness)
{
    const std::span<const float> samples = wave.samples;
    for (const float sample : samples)
        if (!(std::abs(sample) < 1)) // catches NaN, too
            return "it clips";
    if (const float loudness = Loudness(wave); std::abs(loudness - wantedLoudness) > 1)
        return fmt::format("its loudness is {:.1f} dB, not {:.1f}", loudness, wantedLoudness);
    if (wave.endless)
        return ClicksAtItsSeam(wave.samples) ? "it clicks where it begins anew" : "";
    if (std::abs(samples.front()) > 0.1f || std::abs(samples.back()) > 0.001f)
        return "it begins or ends with a click";
    if (Decibels(Energy(samples.first(Rate / 10))) < wantedLoudness - 30)
        return "nothing is heard for a tenth of a second";
    return "";
}

float Difference(const Wave& a, const Wave& b)
{
    const Impression one = Impress(a), other = Impress(b);
    float sum = 0;
    for (size_t i = 0; i < one.size(); ++i)
        sum += std::abs(one[i] - other[i]);
    return sum / static_cast<float>(one.size());
}

} // namespace Korvane::Content
