#pragma once
#include "content/sounds/Course.h"

#include <vector>

namespace Korvane::Content {

/// A way in which a thing rings when struck.
struct Mode {
    float hertz, decay, level;
};
using Modes = std::vector<Mode>;
/// How bodies of different stuff ring: `hertz` is the lowest tone, `decay` how long it lasts.
Modes Bar(float hertz, float decay, Random& dice);
Modes Plate(float hertz, float decay, Random& dice);
Modes Glass(float hertz, float decay, Random& dice);

/// The echo of a room.
struct Room {
    float seconds;    ///< until it has died down by 60 dB
    float firstEcho;  ///< seconds until the nearest wall answers
    float brightness; ///< hertz above which walls swallow
    float darkening;  ///< what is left of that at the end, 0..1
};
inline constexpr Room Cockpit{0.25f, 0.002f, 5000, 0.5f}, Hall{1.6f, 0.018f, 6500, 0.25f}, Shaft{2.6f, 0.03f, 4200, 0.2f},
    Cave{3.6f, 0.045f, 3200, 0.15f};

/// Samples, and what can be done to them. Operations change the wave and return it, so that they chain.
class Wave {
public:
    explicit Wave(Length length) : samples(length.Samples()), endless(length.endless) {}

    std::vector<float> samples;
    bool endless;

    float Seconds() const { return static_cast<float>(samples.size()) / Rate; }

    Wave& operator*=(float level);
    Wave& Shape(const Course& envelope);
    /// Lays another sound over this one, which grows as needed; in a loop it wraps around.
    Wave& Mix(const Wave& other, float at = 0, float level = 1);

    Wave& LowPass(const Course& hertz, float sharpness = 0.7f);
    Wave& HighPass(const Course& hertz, float sharpness = 0.7f);
    Wave& BandPass(const Course& hertz, float sharpness = 1);
    /// The sound of a body that the wave shakes.
    Wave& Through(const Modes& body);
    /// Each sound once more after `seconds`, and again, by `level` weaker each time: tubes, walls, metal.
    Wave& Echo(float seconds, float level);
    /// Overdrives: the loud gets dense instead of louder.
    Wave& Drive(float amount);
    /// The room's answer is added, `level` as loud as the sound itself.
    Wave& In(const Room& room, float level);
    Wave& Level(float peak);

private:
    /// Runs `step` over all samples. A loop runs twice, so that ringing past its end is there at its start.
    template <class Step> Wave& Run(Step step);
    template <class Output> Wave& Filter(const Course& hertz, float sharpness, Output output);
};

inline Wave operator+(Wave a, const Wave& b) { return a.Mix(b); }
inline Wave operator*(Wave a, float level) { return a *= level; }

Wave Noise(Length length, Random& dice);
Wave Sine(Length length, const Course& hertz);
Wave Saw(Length length, const Course& hertz);
/// A sine bent by another one: `ratio` sets its colour, `depth` how much.
Wave Bent(Length length, const Course& hertz, float ratio, const Course& depth);
/// Struck once.
Wave Ring(Length length, const Modes& body);
/// Many small sounds, about `perSecond` of them at any time, each made anew.
Wave Scatter(Length length, const Course& perSecond, Random& dice, const std::function<Wave(float t)>& grain);

} // namespace Korvane::Content
