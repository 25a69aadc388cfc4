#include "game/common/Way.h"

namespace Korvane {

Way::Way(std::vector<Vec3> given) : points(std::move(given))
{
    for (size_t i = 1; i < points.size(); ++i)
        lengths.push_back(lengths.back() + glm::distance(points[i - 1], points[i]));
}

Way::Place Way::At(float along) const
{
    size_t i = 1;
    while (i + 1 < points.size() && along > lengths[i])
        ++i;
    const float length = lengths[i] - lengths[i - 1];
    const float t = length > 0 ? std::clamp((along - lengths[i - 1]) / length, 0.0f, 1.0f) : 0;
    return {glm::mix(points[i - 1], points[i], t), Normalised(points[i] - points[i - 1])};
}

} // namespace Korvane
