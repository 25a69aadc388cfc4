#include "game/flight/Attitude.h"

#include <algorithm>

namespace Korvane::Flight::Attitude {

Quat Turn(float pitch, float yaw, float roll) { return AngleAxis(yaw, Up) * AngleAxis(pitch, Right) * AngleAxis(roll, Forward); }

std::optional<float> RollError(Quat orientation)
{
    constexpr float SteepestSquared = 0.01f; // of world up as seen along the nose: within 6° of straight up
    const Vec3 forward = orientation * Forward, up = orientation * Up, upright = ProjectOnPlane(Up, forward);
    if (glm::dot(upright, upright) < SteepestSquared)
        return std::nullopt;
    return glm::degrees(std::atan2(glm::dot(glm::cross(up, upright), forward), glm::dot(up, upright)));
}

bool Level(Quat& orientation, float rate, float seconds)
{
    constexpr float Response = 4; // a second
    const std::optional<float> error = RollError(orientation);
    if (!error)
        return false;
    const float fastest = rate * seconds;
    const float roll = std::clamp(*error * (1 - std::exp(-Response * seconds)), -fastest, fastest);
    orientation = orientation * AngleAxis(roll, Forward);
    return true;
}

} // namespace Korvane::Flight::Attitude
