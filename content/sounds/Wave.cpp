#include "content/sounds/Wave.h"

#include "content/sounds/Fourier.h"
#include "engine/core/Angles.h"

#include <numbers>

namespace Korvane::Content {
namespace {

constexpr float Pi = std::numbers::pi_v<float>;
/// Filters and resonators read their courses once in so many samples; the steps are inaudible.
constexpr size_t ControlStep = 16;

float At(size_t sample) { return static_cast<float>(sample) / Rate; }

} // namespace

// ---- Bodies: a few loud low tones and weaker high ones that die sooner ---------------------------------------------

namespace {

Modes Body(std::initializer_list<float> ratios, float hertz, float decay, float brightness, Random& dice)
{
    Modes modes;
    for (const float ratio : ratios) {
        const float tone = hertz * ratio * dice.Range(0.985f, 1.015f);
        if (tone < 0.45f * Rate)
            modes.push_back({tone, decay / std::pow(ratio, 0.6f), std::pow(ratio, brightness) * dice.Range(0.6f, 1.0f)});
    }
    return modes;
}

} // namespace

Modes Bar(float hertz, float decay, Random& dice) { return Body({1, 2.756f, 5.404f, 8.933f, 13.34f}, hertz, decay, -0.5f, dice); }
Modes Plate(float hertz, float decay, Random& dice)
{
    return Body({1, 1.59f, 2.14f, 2.30f, 2.65f, 2.92f, 3.50f, 4.06f, 4.83f, 5.98f, 7.1f, 9.3f}, hertz, decay, -0.7f, dice);
}
Modes Glass(float hertz, float decay, Random& dice) { return Body({1, 2.32f, 4.25f, 6.63f, 9.38f}, hertz, decay, -0.35f, dice); }

// ---- Operations ----------------------------------------------------------------------------------------------------

template <class Step> Wave& Wave::Run(Step step)
{
    std::vector<float> result(samples.size());
    for (int pass = endless ? 0 : 1; pass < 2; ++pass)
        for (size_t i = 0; i < samples.size(); ++i)
            result[i] = step(i, samples[i]);
    samples = std::move(result);
    return *this;
}

Wave& Wave::operator*=(float level)
{
    for (float& sample : samples)
        sample *= level;
    return *this;
}

Wave& Wave::Shape(const Course& envelope)
{
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] *= envelope(At(i));
    return *this;
}

Wave& Wave::Mix(const Wave& other, float at, float level)
{
    const auto start = static_cast<size_t>(std::max(at, 0.0f) * Rate);
    if (!endless && samples.size() < start + other.samples.size())
        samples.resize(start + other.samples.size());
    for (size_t i = 0; i < other.samples.size(); ++i)
        samples[(start + i) % samples.size()] += other.samples[i] * level;
    return *this;
}

/// A state-variable filter: stays calm however fast its pitch moves.
template <class Output> Wave& Wave::Filter(const Course& hertz, float sharpness, Output output)
{
    float first = 0, second = 0, a1 = 0, a2 = 0, a3 = 0;
    const float damping = 1 / sharpness;
    return Run([&](size_t i, float in) {
        if (i % ControlStep == 0) {
            const float g = Engine::Tan(Pi * std::clamp(hertz(At(i)), 5.0f, 0.45f * Rate) / Rate);
            a1 = 1 / (1 + g * (g + damping));
            a2 = g * a1;
            a3 = g * a2;
        }
        const float high = in - second;
        const float band = a1 * first + a2 * high;
        const float low = second + a2 * first + a3 * high;
        first = 2 * band - first;
        second = 2 * low - second;
        return output(in, damping * band, low);
    });
}

Wave& Wave::LowPass(const Course& hertz, float sharpness)
{
    return Filter(hertz, sharpness, [](float, float, float low) { return low; });
}
Wave& Wave::HighPass(const Course& hertz, float sharpness)
{
    return Filter(hertz, sharpness, [](float in, float band, float low) { return in - band - low; });
}
Wave& Wave::BandPass(const Course& hertz, float sharpness)
{
    return Filter(hertz, sharpness, [](float, float band, float) { return band; });
}

Wave& Wave::Through(const Modes& body)
{
    struct Resonator {
        float turn, loss, gain, last = 0, before = 0;
    };
    std::vector<Resonator> resonators;
    for (const Mode& mode : body) {
        const float loss = std::exp(-1 / (mode.decay * Rate)), angle = 2 * Pi * mode.hertz / Rate;
        resonators.push_back({2 * loss * std::cos(angle), loss * loss, mode.level * std::sin(angle)});
    }
    return Run([&](size_t, float in) {
        float out = 0;
        for (Resonator& r : resonators) {
            const float now = r.gain * in + r.turn * r.last - r.loss * r.before;
            r.before = r.last;
            r.last = now;
            out += now;
        }
        return out;
    });
}

Wave& Wave::Echo(float seconds, float level)
{
    std::vector<float> line(std::max<size_t>(1, static_cast<size_t>(seconds * Rate)));
    size_t at = 0;
    return Run([&](size_t, float in) {
        const float out = in + level * line[at];
        line[at] = out;
        at = (at + 1) % line.size();
        return out;
    });
}

Wave& Wave::Drive(float amount)
{
    for (float& sample : samples)
        sample = Engine::Tanh(sample * amount);
    return *this;
}

Wave& Wave::Level(float peak)
{
    float loudest = 1e-9f;
    for (const float sample : samples)
        loudest = std::max(loudest, std::abs(sample));
    return *this *= peak / loudest;
}

Wave& Wave::In(const Room& room, float level)
{
    // A few clear echoes from the nearest walls, then so many that they blur into noise.
    Random dice(static_cast<uint64_t>(room.seconds * 1000));
    Wave answer = Noise(room.seconds, dice);
    answer.Shape([&](float t) {
        return std::exp(-6.9f * t / room.seconds) * Engine::Smooth((t - room.firstEcho) / (3 * room.firstEcho));
    });
    for (float echo = room.firstEcho; echo < 5 * room.firstEcho; echo *= dice.Range(1.15f, 1.4f)) {
        const float level = dice.Range(4.0f, 9.0f), side = dice.Chance(0.5f) ? 1.0f : -1.0f;
        answer.samples[static_cast<size_t>(echo * Rate)] += level * side * room.firstEcho / echo;
    }
    answer.LowPass(Fall(room.brightness, room.brightness * room.darkening, room.seconds / 4)).HighPass(160);

    float energy = 0;
    for (const float sample : answer.samples)
        energy += sample * sample;
    answer *= level / std::sqrt(energy);
    Wave heard(0);
    heard.endless = endless;
    heard.samples = Convolve(samples, answer.samples, endless);
    return Mix(heard);
}

// ---- Sources -------------------------------------------------------------------------------------------------------

namespace {

/// Adds up a pitch to the phase of a wave, in turns. A loop's pitch is bent a little, so that whole turns fit.
std::vector<float> Phases(Length length, const Course& hertz)
{
    std::vector<float> phases(length.Samples());
    std::vector<double> turns(phases.size() + 1);
    for (size_t i = 0; i < phases.size(); ++i)
        turns[i + 1] = turns[i] + hertz(At(i)) / Rate;
    const double fit = length.endless && turns.back() > 0.5 ? std::round(turns.back()) / turns.back() : 1;
    for (size_t i = 0; i < phases.size(); ++i)
        phases[i] = static_cast<float>(std::fmod(turns[i] * fit, 1.0));
    return phases;
}

} // namespace

Wave Noise(Length length, Random& dice)
{
    Wave wave(length);
    for (float& sample : wave.samples)
        sample = dice.Range(-1.0f, 1.0f);
    return wave;
}

Wave Sine(Length length, const Course& hertz)
{
    Wave wave(length);
    wave.samples = Phases(length, hertz);
    for (float& sample : wave.samples)
        sample = std::sin(2 * Pi * sample);
    return wave;
}

Wave Saw(Length length, const Course& hertz)
{
    Wave wave(length);
    wave.samples = Phases(length, hertz);
    for (size_t i = 0; i < wave.samples.size(); ++i) {
        // The jump is rounded over one sample on either side; a sharp one would add ringing overtones.
        const float phase = wave.samples[i], step = std::max(hertz(At(i)) / Rate, 1e-6f);
        float jump = 0;
        if (phase < step)
            jump = -(1 - phase / step) * (1 - phase / step);
        else if (phase > 1 - step)
            jump = (1 - (1 - phase) / step) * (1 - (1 - phase) / step);
        wave.samples[i] = 2 * phase - 1 - jump;
    }
    return wave;
}

Wave Bent(Length length, const Course& hertz, float ratio, const Course& depth)
{
    Wave wave(length);
    const std::vector<float> carrier = Phases(length, hertz), bend = Phases(length, [&](float t) { return ratio * hertz(t); });
    for (size_t i = 0; i < carrier.size(); ++i)
        wave.samples[i] = std::sin(2 * Pi * carrier[i] + depth(At(i)) * std::sin(2 * Pi * bend[i]));
    return wave;
}

Wave Ring(Length length, const Modes& body)
{
    Wave wave(length);
    for (const Mode& mode : body)
        for (size_t i = 0; i < wave.samples.size(); ++i)
            wave.samples[i] += mode.level * std::exp(-At(i) / mode.decay) * std::sin(2 * Pi * mode.hertz * At(i));
    return wave;
}

Wave Scatter(Length length, const Course& perSecond, Random& dice, const std::function<Wave(float t)>& grain)
{
    Wave wave(length);
    // Chance has no memory: the gap to the next grain is an exponential draw.
    for (float t = 0;;) {
        t -= std::log(1 - 0.9999f * dice.Value()) / std::max(perSecond(t), 0.1f);
        if (t >= length.seconds)
            return wave;
        wave.Mix(grain(t), t);
    }
}

} // namespace Korvane::Content
