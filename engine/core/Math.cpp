#include "engine/core/Math.h"

#include "engine/core/Angles.h"

#include <algorithm>

namespace Engine {

Vec3 MoveToward(Vec3 from, Vec3 to, float step)
{
    const Vec3 way = to - from;
    const float length = glm::length(way);
    return length <= step || length == 0 ? to : from + way * (step / length);
}

Quat Euler(Vec3 degrees) { return AngleAxis(degrees.y, Up) * AngleAxis(degrees.x, Right) * AngleAxis(degrees.z, Forward); }

Vec3 ToEuler(Quat q)
{
    const Mat3 m = glm::mat3_cast(q);
    // Columns are the turned axes: forward is m[2], and its height gives the pitch.
    const float sine = std::clamp(-m[2].y, -1.0f, 1.0f);
    const float pitch = Asin(sine);
    float yaw, roll;
    if (std::abs(sine) > 0.99999f) { // straight up or down: yaw and roll turn about the same axis, all of it is yaw
        yaw = Atan2(-m[0].z, m[0].x);
        roll = 0;
    } else {
        yaw = Atan2(m[2].x, m[2].z);
        roll = Atan2(m[0].y, m[1].y);
    }
    return glm::degrees(Vec3{pitch, yaw, roll});
}

Quat AngleAxis(float degrees, Vec3 axis) { return glm::angleAxis(glm::radians(degrees), axis); }

Quat LookRotation(Vec3 forward, Vec3 up)
{
    const Vec3 z = Normalised(forward);
    if (z == Zero)
        return NoTurn;
    Vec3 x = Normalised(glm::cross(up, z));
    if (x == Zero) // looking along `up`: any level side will do
        x = Normalised(glm::cross(std::abs(z.y) > 0.9f ? Vec3{0, 0, z.y > 0 ? -1.0f : 1.0f} : Up, z));
    return glm::normalize(glm::quat_cast(Mat3(x, glm::cross(z, x), z)));
}

Quat FromTo(Vec3 from, Vec3 to)
{
    const Vec3 a = Normalised(from), b = Normalised(to);
    if (a == Zero || b == Zero)
        return NoTurn;
    const float cosine = glm::dot(a, b);
    if (cosine < -0.99999f) // opposite: half a turn about any axis across
        return glm::angleAxis(3.14159265f, Normalised(glm::cross(a, std::abs(a.x) < 0.9f ? Right : Up)));
    return glm::normalize(Quat{1 + cosine, glm::cross(a, b)});
}

float Angle(Vec3 a, Vec3 b)
{
    const Vec3 u = Normalised(a), v = Normalised(b);
    return glm::degrees(Atan2(glm::length(glm::cross(u, v)), glm::dot(u, v)));
}

float Angle(Quat a, Quat b)
{
    const float cosine = std::min(std::abs(glm::dot(a, b)), 1.0f);
    return cosine > 0.999999f ? 0 : glm::degrees(2 * Acos(cosine));
}

Quat RotateToward(Quat from, Quat to, float degrees)
{
    const float angle = Angle(from, to);
    return angle <= degrees || angle == 0 ? to : glm::slerp(from, to, degrees / angle);
}

Vec3 ProjectOnPlane(Vec3 v, Vec3 normal)
{
    const float square = glm::dot(normal, normal);
    return square < 1e-10f ? v : v - normal * (glm::dot(v, normal) / square);
}

Vec3 Reflect(Vec3 v, Vec3 normal) { return v - normal * (2 * glm::dot(v, normal)); }

bool Bounds::Ray(Vec3 origin, Vec3 direction, float range) const
{
    float from = 0, to = range;
    for (int axis = 0; axis < 3; ++axis) {
        if (direction[axis] == 0) {
            if (origin[axis] < min[axis] || origin[axis] > max[axis])
                return false;
            continue;
        }
        float a = (min[axis] - origin[axis]) / direction[axis], b = (max[axis] - origin[axis]) / direction[axis];
        if (a > b)
            std::swap(a, b);
        from = std::max(from, a);
        to = std::min(to, b);
    }
    return from <= to;
}

Bounds Bounds::Transformed(const Mat4& by) const
{
    if (IsEmpty())
        return {};
    const Mat3 reach{glm::abs(Vec3(by[0])), glm::abs(Vec3(by[1])), glm::abs(Vec3(by[2]))};
    return Around(Vec3(by * Vec4(Centre(), 1)), reach * HalfSize());
}

Curve Curve::Linear(std::initializer_list<Vec2> points)
{
    Curve curve;
    for (const Vec2 p : points)
        curve.keys.push_back({p.x, p.y});
    for (size_t i = 1; i < curve.keys.size(); ++i) {
        Key &a = curve.keys[i - 1], &b = curve.keys[i];
        a.out = b.in = b.time > a.time ? (b.value - a.value) / (b.time - a.time) : 0;
    }
    return curve;
}

float Curve::At(float time) const
{
    if (keys.empty())
        return 0;
    if (time <= keys.front().time)
        return keys.front().value;
    for (size_t i = 1; i < keys.size(); ++i) {
        const Key &a = keys[i - 1], &b = keys[i];
        if (time > b.time)
            continue;
        const float span = b.time - a.time;
        if (span <= 0)
            return b.value;
        const float t = (time - a.time) / span, t2 = t * t, t3 = t2 * t;
        return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * span * a.out + (3 * t2 - 2 * t3) * b.value +
               (t3 - t2) * span * b.in;
    }
    return keys.back().value;
}

} // namespace Engine
