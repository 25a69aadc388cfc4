#pragma once
#include "engine/core/Math.h"
#include "engine/core/Random.h"

#include <functional>

/// Building blocks for sounds that are made, not recorded. Times are seconds, pitches hertz, levels about −1..1.
namespace Korvane::Content {

using Engine::Random;

inline constexpr int Rate = 44100;

/// A value over a sound's time: an envelope, a falling pitch, an opening filter.
class Course {
public:
    Course(float steady) : at([steady](float) { return steady; }) {}
    template <class F>
    requires std::is_invocable_r_v<float, F, float> Course(F f) : at(std::move(f)) {}
    float operator()(float t) const { return at(t); }

private:
    std::function<float(float)> at;
};

/// From one value to another, fast at first: after `seconds`, a third of the way is left.
Course Fall(float from, float to, float seconds);
/// An envelope that rises within `attack` seconds and then dies down, to a third in every `decay` seconds.
Course Strike(float attack, float decay);
/// Rises, holds, sinks, with soft corners.
Course Swell(float rise, float hold, float sink);
/// Up and down between two values.
Course Sway(float low, float high, float hertz, float phase = 0);
/// Straight lines through points of time and value.
Course Line(std::initializer_list<Engine::Vec2> points);

/// How long a sound is, and whether it is a loop. Everything done to a loop wraps around its end, so that it has no seam.
struct Length {
    float seconds;
    bool endless = false;
    Length(float s) : seconds(s) {}
    size_t Samples() const { return static_cast<size_t>(seconds * Rate); }
};
Length Endless(float seconds);

/// Smooth random changes between two values, so many a second.
Course Wander(float low, float high, float turns, Length length, Random& dice);

} // namespace Korvane::Content
