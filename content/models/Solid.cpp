#include "content/models/Solid.h"

#include "engine/core/Noise.h"

#include <algorithm>

namespace Korvane::Content {

namespace {

const Bounds Everywhere{Vec3{-1e6f}, Vec3{1e6f}};
constexpr float Diagonal = 0.70710678f;

/// Pulls a figure drawn on two axes along the third.
Solid Pulled(std::vector<Vec2> corners, int across, int up)
{
    Bounds reach = Everywhere;
    reach.min[across] = reach.min[up] = INFINITY;
    reach.max[across] = reach.max[up] = -INFINITY;
    for (const Vec2 corner : corners) {
        reach.min[across] = std::min(reach.min[across], corner.x), reach.max[across] = std::max(reach.max[across], corner.x);
        reach.min[up] = std::min(reach.min[up], corner.y), reach.max[up] = std::max(reach.max[up], corner.y);
    }
    return {[=, corners = std::move(corners)](Vec3 place) {
                const Vec2 p{place[across], place[up]};
                float nearest = INFINITY;
                bool inside = false;
                for (size_t i = 0; i < corners.size(); ++i) {
                    const Vec2 a = corners[i], b = corners[(i + 1) % corners.size()], edge = b - a;
                    const Vec2 away = p - a - edge * Clamp01(glm::dot(p - a, edge) / glm::dot(edge, edge));
                    nearest = std::min(nearest, glm::length(away));
                    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + edge.x * (p.y - a.y) / edge.y)
                        inside = !inside;
                }
                return inside ? -nearest : nearest;
            },
            reach};
}

} // namespace

Solid Box(Vec3 from, Vec3 to, float chamfer)
{
    const Vec3 centre = (from + to) * 0.5f, half = (to - from) * 0.5f;
    return {[=](Vec3 p) {
                const Vec3 out = glm::abs(p - centre) - half;
                const float edge = (std::max({out.x + out.y, out.y + out.z, out.z + out.x}) + chamfer) * Diagonal;
                return std::max({out.x, out.y, out.z, chamfer > 0 ? edge : out.x});
            },
            {from, to}};
}

Solid Ball(Vec3 centre, float radius)
{
    return {[=](Vec3 p) { return glm::distance(p, centre) - radius; }, Bounds::Around(centre, Vec3{radius})};
}

Solid Egg(Vec3 centre, Vec3 halfSize)
{
    const float least = std::min({halfSize.x, halfSize.y, halfSize.z});
    return {[=](Vec3 p) { return (glm::length((p - centre) / halfSize) - 1) * least; }, Bounds::Around(centre, halfSize)};
}

Solid Rod(Vec3 from, Vec3 to, float radius)
{
    const float length = glm::distance(from, to);
    return {[=, axis = (to - from) / length](Vec3 p) {
                const float along = glm::dot(p - from, axis);
                return std::max({glm::length(p - from - axis * along) - radius, -along, along - length});
            },
            Bounds{glm::min(from, to), glm::max(from, to)}.Grown(radius)};
}

Solid Horn(std::vector<Vec3> path, float fromRadius, float toRadius)
{
    Bounds reach{path.front(), path.front()};
    for (const Vec3 point : path)
        reach.Add(point);
    return {[=, path = std::move(path)](Vec3 p) {
                float nearest = INFINITY;
                const auto legs = static_cast<float>(path.size() - 1);
                for (size_t i = 0; i + 1 < path.size(); ++i) {
                    const Vec3 leg = path[i + 1] - path[i];
                    const float along = Clamp01(glm::dot(p - path[i], leg) / glm::dot(leg, leg));
                    const float radius = Lerp(fromRadius, toRadius, (static_cast<float>(i) + along) / legs);
                    nearest = std::min(nearest, glm::distance(p, path[i] + leg * along) - radius);
                }
                return nearest;
            },
            reach.Grown(std::max(fromRadius, toRadius))};
}

Solid Octagon(Vec3 foot, float radius, float height)
{
    return {[=](Vec3 p) {
                const Vec3 out = glm::abs(p - foot - Vec3{0, height / 2, 0});
                return std::max({out.x - radius, out.z - radius, (out.x + out.z) * Diagonal - radius, out.y - height / 2});
            },
            {foot - Vec3{radius, 0, radius}, foot + Vec3{radius, height, radius}}};
}

Solid SideView(std::vector<Vec2> corners) { return Pulled(std::move(corners), 2, 1); }
Solid TopView(std::vector<Vec2> corners) { return Pulled(std::move(corners), 0, 2); }
Solid FrontView(std::vector<Vec2> corners) { return Pulled(std::move(corners), 0, 1); }

Solid Slats(int axis, float from, float period, float width)
{
    return {[=](Vec3 p) {
                const float along = (p[axis] - from) / period;
                return std::abs((along - std::floor(along)) * period - width / 2) - width / 2;
            },
            Everywhere};
}

Solid Veins(float size, float width)
{
    return {[=](Vec3 p) { return std::abs(Engine::Noise::Simplex(p / size)) * size - width; }, Everywhere};
}

Solid operator|(Solid a, Solid b)
{
    Bounds reach = a.reach;
    reach.Add(b.reach);
    return {[a = std::move(a.distance), b = std::move(b.distance)](Vec3 p) { return std::min(a(p), b(p)); }, reach};
}

Solid operator&(Solid a, Solid b)
{
    const Bounds reach{glm::max(a.reach.min, b.reach.min), glm::min(a.reach.max, b.reach.max)};
    return {[a = std::move(a.distance), b = std::move(b.distance)](Vec3 p) { return std::max(a(p), b(p)); }, reach};
}

Solid operator-(Solid a, Solid b)
{
    return {[a = std::move(a.distance), b = std::move(b.distance)](Vec3 p) { return std::max(a(p), -b(p)); }, a.reach};
}

Solid Grown(Solid solid, float by)
{
    return {[=, inner = std::move(solid.distance)](Vec3 p) { return inner(p) - by; }, solid.reach.Grown(std::max(by, 0.0f))};
}

Solid Lumpy(Solid solid, float height, float size)
{
    return {[=, inner = std::move(solid.distance)](Vec3 p) { return inner(p) - height * Engine::Noise::Simplex(p / size); },
            solid.reach.Grown(height)};
}

Solid Turned(Solid solid, Vec3 about, Vec3 degrees)
{
    const Quat turn = Euler(degrees), back = glm::conjugate(turn);
    const Vec3 centre = about + turn * (solid.reach.Centre() - about);
    return {[=, inner = std::move(solid.distance)](Vec3 p) { return inner(about + back * (p - about)); },
            Bounds::Around(centre, Vec3{glm::length(solid.reach.HalfSize())})};
}

Solid BothSides(Solid right)
{
    const Vec3 far = glm::max(glm::abs(right.reach.min), glm::abs(right.reach.max));
    const Bounds reach{{-far.x, right.reach.min.y, right.reach.min.z}, {far.x, right.reach.max.y, right.reach.max.z}};
    return {[right = std::move(right.distance)](Vec3 p) { return right({std::abs(p.x), p.y, p.z}); }, reach};
}

Solid AllCorners(Solid one)
{
    const Vec3 far = glm::max(glm::abs(one.reach.min), glm::abs(one.reach.max));
    const Bounds reach{{-far.x, one.reach.min.y, -far.z}, {far.x, one.reach.max.y, far.z}};
    return {[one = std::move(one.distance)](Vec3 p) { return one({std::abs(p.x), p.y, std::abs(p.z)}); }, reach};
}

Solid AllSides(Solid right)
{
    const Vec3 far = glm::max(glm::abs(right.reach.min), glm::abs(right.reach.max));
    const float out = std::max(far.x, far.z);
    return {[right = std::move(right.distance)](Vec3 p) {
                const float x = std::abs(p.x), z = std::abs(p.z);
                return right({std::max(x, z), p.y, std::min(x, z)});
            },
            {{-out, right.reach.min.y, -out}, {out, right.reach.max.y, out}}};
}

} // namespace Korvane::Content
