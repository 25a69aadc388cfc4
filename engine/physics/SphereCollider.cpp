#include "engine/physics/SphereCollider.h"

#include "engine/physics/PieceShape.h"

namespace Engine {

void SphereCollider::Set(Vec3 localCentre, float localRadius)
{
    centre = localCentre;
    radius = localRadius;
    ShapeChanged();
}

void SphereCollider::Settle(Vec3 position, Vec3 scale)
{
    reach = Grown(scale);
    place.origin = middle = position + place.turn * (centre * scale);
    half = Vec3{reach};
}

bool SphereCollider::Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const
{
    const Vec3 from = origin - place.origin;
    const float a = glm::dot(motion, motion), b = glm::dot(from, motion), c = glm::dot(from, from) - reach * reach;
    const float discriminant = b * b - a * c;
    const bool inside = c < 0;
    if (!(a > 0) || discriminant < 0 || (inside && !backFaces))
        return false;
    const float at = (-b + (inside ? 1 : -1) * std::sqrt(discriminant)) / a;
    if (at < 0 || at > 1)
        return false;
    touch = {at, Normalised(from + motion * at), Int3{0}, inside};
    return true;
}

bool SphereCollider::Sweep(Vec3 from, float by, Vec3 motion, bool overlapsToo, Touch& touch) const
{
    const Vec3 apart = from - place.origin;
    const float both = reach + by;
    const float a = glm::dot(motion, motion), b = glm::dot(apart, motion), c = glm::dot(apart, apart) - both * both;
    if (!(a > 0) || b >= 0 || (c < 0 && !overlapsToo))
        return false;
    const float discriminant = b * b - a * c;
    const float at = c <= 0 ? 0 : (-b - std::sqrt(discriminant)) / a;
    if (!(at <= 1)) // also when it passes by
        return false;
    touch = {at, Normalised(apart + motion * at)};
    return true;
}

float SphereCollider::WayOut(Vec3 from, float by, Vec3& direction) const
{
    const Vec3 apart = from - place.origin;
    const float distance = glm::length(apart);
    direction = distance > 1e-6f ? apart / distance : Up;
    return std::max(0.0f, reach + by - distance);
}

void SphereCollider::Describe(PieceBuilder& piece) const
{
    piece.Mass(4.18879f * reach * reach * reach, middle, glm::dmat3{reach * reach / 5});
    const float radius = std::min(PieceBuilder::LargestBall, reach), inner = reach - radius;
    const int count = std::clamp(static_cast<int>(12.6f * inner * inner / (4 * radius * radius)), 1, 300);
    for (int i = 0; i < count; ++i) { // an even spiral from pole to pole
        const float height = 1 - (2 * i + 1.0f) / count, across = std::sqrt(1 - height * height), angle = 2.39996f * i;
        piece.Ball(middle + place.turn * Vec3{across * std::cos(angle), height, across * std::sin(angle)} * inner, radius, i);
    }
}

} // namespace Engine
