#include "content/sounds/Course.h"

#include <numbers>

namespace Korvane::Content {

Course Fall(float from, float to, float seconds)
{
    return [=](float t) { return to + (from - to) * std::exp(-t / seconds); };
}

Course Strike(float attack, float decay)
{
    return [=](float t) { return t < attack ? t / attack : std::exp((attack - t) / decay); };
}

Course Swell(float rise, float hold, float sink)
{
    return [=](float t) { return Engine::Smooth(t / rise) * Engine::Smooth((rise + hold + sink - t) / sink); };
}

Course Sway(float low, float high, float hertz, float phase)
{
    return [=](float t) {
        return low + (high - low) * (0.5f + 0.5f * std::sin(2 * std::numbers::pi_v<float> * (hertz * t + phase)));
    };
}

Course Line(std::initializer_list<Engine::Vec2> points)
{
    return [curve = Engine::Curve::Linear(points)](float t) { return curve.At(t); };
}

Course Wander(float low, float high, float turns, Length length, Random& dice)
{
    const size_t count = std::max<size_t>(2, static_cast<size_t>(length.seconds * turns));
    std::vector<float> points(count + !length.endless);
    for (float& point : points)
        point = dice.Range(low, high);
    return [points, step = length.seconds / static_cast<float>(count)](float t) {
        const float place = std::max(t / step, 0.0f);
        const auto at = static_cast<size_t>(place);
        return Engine::Lerp(points[at % points.size()], points[(at + 1) % points.size()],
                            Engine::Smooth(place - static_cast<float>(at)));
    };
}

Length Endless(float seconds)
{
    Length length(seconds);
    length.endless = true;
    return length;
}

} // namespace Korvane::Content
