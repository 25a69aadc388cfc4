#include "engine/physics/RoundedBox.h"

namespace Engine::RoundedBox {
namespace {

/// The smaller root of a t² + 2 b t + c = 0 within 0..1, for a start outside (c > 0).
float Entry(float a, float b, float c)
{
    const float discriminant = b * b - a * c;
    if (b >= 0 || discriminant < 0)
        return Miss;
    const float at = (-b - std::sqrt(discriminant)) / a;
    return at <= 1 ? at : Miss;
}

/// Against a rounded edge along `axis` through `edge`, with the balls at its two ends.
float TouchEdge(Vec3 centre, float radius, Vec3 motion, int axis, Vec3 edge, float low, float high)
{
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    const float x = centre[u] - edge[u], y = centre[v] - edge[v];
    const float across = motion[u] * motion[u] + motion[v] * motion[v];
    const float outside = x * x + y * y - radius * radius;
    float at = 0;
    if (outside > 0) {
        at = across > 1e-12f ? Entry(across, x * motion[u] + y * motion[v], outside) : Miss;
        if (at == Miss)
            return Miss;
    }
    const float along = centre[axis] + at * motion[axis];
    if (along >= low && along <= high)
        return at;

    Vec3 fromCorner;
    fromCorner[u] = x;
    fromCorner[v] = y;
    fromCorner[axis] = centre[axis] - (along < low ? low : high);
    const float apart = glm::dot(fromCorner, fromCorner) - radius * radius;
    return apart <= 0 ? 0 : Entry(glm::dot(motion, motion), glm::dot(fromCorner, motion), apart);
}

} // namespace

float FirstTouch(Vec3 centre, float radius, Vec3 motion, Vec3 min, Vec3 max)
{
    // The box grown by the radius on all sides is met first, or never.
    float from = 0, to = 1;
    for (int axis = 0; axis < 3; ++axis) {
        const float low = min[axis] - radius - centre[axis], high = max[axis] + radius - centre[axis];
        if (std::abs(motion[axis]) < 1e-9f) {
            if (low > 0 || high < 0)
                return Miss;
            continue;
        }
        const float inverse = 1 / motion[axis], a = low * inverse, b = high * inverse;
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
        if (from > to)
            return Miss;
    }

    // Met on a flat side that is the answer; beyond two sides or three, the rounded edges there decide.
    const Vec3 met = centre + motion * from;
    Int3 beyond;
    for (int axis = 0; axis < 3; ++axis)
        beyond[axis] = met[axis] < min[axis] ? -1 : met[axis] > max[axis] ? 1 : 0;
    if (std::abs(beyond.x) + std::abs(beyond.y) + std::abs(beyond.z) <= 1)
        return from;

    const Vec3 corner{beyond.x > 0 ? max.x : min.x, beyond.y > 0 ? max.y : min.y, beyond.z > 0 ? max.z : min.z};
    float first = Miss;
    for (int axis = 0; axis < 3; ++axis)
        if (beyond[(axis + 1) % 3] && beyond[(axis + 2) % 3])
            first = std::min(first, TouchEdge(centre, radius, motion, axis, corner, min[axis], max[axis]));
    return first;
}

} // namespace Engine::RoundedBox
