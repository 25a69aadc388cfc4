#include "game/building/Compass.h"

namespace Korvane::Building {

Vec3 Dir(float yawDeg, float pitchDeg)
{
    const double yaw = glm::radians(static_cast<double>(yawDeg)), pitch = glm::radians(static_cast<double>(pitchDeg));
    return Vec3(glm::dvec3(std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)));
}

float Heading(Vec3 way)
{
    return static_cast<float>(glm::degrees(std::atan2(static_cast<double>(way.x), static_cast<double>(way.z))));
}

float HalfTurn(float degrees) { return degrees - 360 * std::nearbyint(degrees / 360); }

} // namespace Korvane::Building
