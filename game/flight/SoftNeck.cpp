#include "game/flight/SoftNeck.h"

#include <utility>

namespace Korvane::Flight {

void SoftNeck::SetOut(Vec3 velocity, float seconds)
{
    sentWith = velocity;
    underway = seconds;
}

void SoftNeck::Arrive(Vec3 to)
{
    constexpr float Stiffness = 15;     // a second
    constexpr float Unhindered = 1e-3f; // metres of rounding
    const float seconds = std::exchange(underway, 0.0f);
    if (seconds <= 0)
        return;
    const Vec3 way = to - std::exchange(hull, to), before = std::exchange(speed, way / seconds);
    const bool hindered = glm::distance(way, sentWith * seconds) > Unhindered;
    if (hindered || knocked) // what stops the hull in the midst of a step shows in the next one, too
        leanSpeed -= speed - before;
    knocked = hindered;
    leanBefore = lean;
    lean += leanSpeed * seconds;
    leanSpeed -= (2 * Stiffness * leanSpeed + Stiffness * Stiffness * lean) * seconds;
}

void SoftNeck::Reset(Vec3 to)
{
    *this = {};
    hull = to;
}

Vec3 SoftNeck::Lean(float stepShare) const
{
    const Vec3 asked = Lerp(leanBefore, lean, stepShare);
    return asked * (Longest / (Longest + glm::length(asked)));
}

} // namespace Korvane::Flight
