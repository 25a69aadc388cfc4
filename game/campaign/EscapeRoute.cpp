#include "game/campaign/EscapeRoute.h"

namespace Korvane::Gameplay {

Vec3 EscapeRoute::Target(Vec3 from) const
{
    Vec3 at = points.front();
    size_t next = 1;
    float least = INFINITY;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec3 way = points[i + 1] - points[i];
        const float along = Clamp01(glm::dot(from - points[i], way) / std::max(glm::dot(way, way), 1e-4f));
        const Vec3 candidate = points[i] + way * along, apart = from - candidate;
        if (const float distance = glm::dot(apart, apart); distance < least) {
            least = distance;
            at = candidate;
            next = i + 1;
        }
    }
    for (float left = Ahead; next < points.size(); ++next) {
        const float step = glm::distance(at, points[next]);
        if (left <= step)
            return MoveToward(at, points[next], left);
        left -= step;
        at = points[next];
    }
    return points.back();
}

} // namespace Korvane::Gameplay
