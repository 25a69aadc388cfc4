#include "game/campaign/EscapeRoute.h"

#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"

namespace Korvane::Gameplay {
namespace {

bool IsOpenWay(Vec3 from, Vec3 to)
{
    constexpr float Craft = 0.7f;
    const Vec3 next = MoveToward(from, to, Craft); // a sweep sees nothing of the wall that one is pressed against
    return !Physics::Line(from, to, KorvaneLayers::WallMask) && !Physics::Overlaps(next, Craft / 2, KorvaneLayers::WallMask) &&
           !Physics::SphereCast(from, Craft, to - from, glm::distance(from, to), KorvaneLayers::WallMask);
}

} // namespace

EscapeRoute::EscapeRoute(std::vector<Vec3> route) : points(std::move(route))
{
    for (size_t i = 1; i < points.size(); ++i)
        length += glm::distance(points[i - 1], points[i]);
}

Vec3 EscapeRoute::Target(Vec3 from) const
{
    constexpr float Step = 4, OnRoute = 8, Least = 12;
    const auto [along, away] = Nearest(from);
    const float begin = away < OnRoute ? along + Least : 0; // rubble on the way must not hold the marker
    for (float ahead = length; ahead > begin; ahead -= Step)
        if (const Vec3 place = At(ahead); IsOpenWay(from, place))
            return place;
    return At(away < OnRoute ? begin : along);
}

std::pair<float, float> EscapeRoute::Nearest(Vec3 from) const
{
    float passed = 0, along = 0, least = INFINITY;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec3 way = points[i + 1] - points[i];
        const float share = Clamp01(glm::dot(from - points[i], way) / std::max(glm::dot(way, way), 1e-4f));
        if (const float away = glm::distance(from, points[i] + way * share); away < least) {
            least = away;
            along = passed + share * glm::length(way);
        }
        passed += glm::length(way);
    }
    return {along, least};
}

Vec3 EscapeRoute::At(float along) const
{
    for (size_t next = 1; next < points.size(); ++next) {
        const float step = glm::distance(points[next - 1], points[next]);
        if (along <= step)
            return MoveToward(points[next - 1], points[next], along);
        along -= step;
    }
    return points.back();
}

} // namespace Korvane::Gameplay
