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

Vec3 EscapeRoute::Target(Vec3 from) const
{
    constexpr float Step = 4, OnRoute = 8, Least = 12;
    const auto [along, away] = Nearest(from);
    const float begin = away < OnRoute ? along + Least : 0; // rubble on the way must not hold the marker
    for (float ahead = way.Length(); ahead > begin; ahead -= Step)
        if (const Vec3 place = way.At(ahead).at; IsOpenWay(from, place))
            return place;
    return way.At(away < OnRoute ? begin : along).at;
}

std::pair<float, float> EscapeRoute::Nearest(Vec3 from) const
{
    const std::vector<Vec3>& points = way.Points();
    float along = 0, least = INFINITY;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const float share = NearestAlong(from, points[i], points[i + 1]);
        if (const float away = glm::distance(from, glm::mix(points[i], points[i + 1], share)); away < least) {
            least = away;
            along = std::lerp(way.To(i), way.To(i + 1), share);
        }
    }
    return {along, least};
}

} // namespace Korvane::Gameplay
