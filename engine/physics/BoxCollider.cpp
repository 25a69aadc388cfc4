/*
 * Answers lines, sphere sweeps and overlaps for a turned box, and describes its mass and surface
 * to a piece. Settle works out the half size and the middle; the queries carry their input into
 * the box's frame, where it spans -half to half, and turn normals back out.
 */
#include "engine/physics/BoxCollider.h"

#include "engine/physics/PieceShape.h"
#include "engine/physics/RoundedBox.h"

namespace Engine {

void BoxCollider::Set(Vec3 localCentre, Vec3 localSize)
{
    centre = localCentre;
    size = localSize;
    ShapeChanged();
}

void BoxCollider::Settle(Vec3 position, Vec3 scale)
{
    half = glm::abs(size) * scale * 0.5f;
    // Needs `place.turn` to be up to date already.
    place.origin = middle = position + place.turn * (centre * scale);
}

bool BoxCollider::Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const
{
    const Vec3 from = place.PointIn(origin), way = place.VectorIn(motion);
    float enter = -INFINITY, leave = INFINITY;
    int enterAxis = 0, leaveAxis = 0;
    // The line is inside the box from the last entry to the first exit over the axes. With half 1,
    // from -3 and way 4, an axis is entered at 0.5 and left at 1.
    for (int axis = 0; axis < 3; ++axis) {
        // Parallel to these two sides: no division, the start alone decides.
        if (std::abs(way[axis]) < 1e-12f) {
            if (std::abs(from[axis]) >= half[axis])
                return false;
            continue;
        }
        const float near = (-std::copysign(half[axis], way[axis]) - from[axis]) / way[axis];
        const float far = (std::copysign(half[axis], way[axis]) - from[axis]) / way[axis];
        if (near > enter)
            enter = near, enterAxis = axis;
        if (far < leave)
            leave = far, leaveAxis = axis;
    }
    // Entry behind the start means that it lies inside, or that the box is behind; then `leave` is
    // negative, too, and there is no hit.
    const bool back = enter < 0;
    const float at = back ? leave : enter;
    if (enter >= leave || at < 0 || at > 1 || (back && !backFaces))
        return false;
    const int axis = back ? leaveAxis : enterAxis;
    touch = {at, place.turn[axis] * std::copysign(1.0f, back ? way[axis] : -way[axis]), Int3{0}, back};
    return true;
}

bool BoxCollider::Sweep(Vec3 from, float radius, Vec3 motion, bool overlapsToo, Touch& touch) const
{
    const Vec3 start = place.PointIn(from), way = place.VectorIn(motion);
    const float at = RoundedBox::FirstTouch(start, radius, way, -half, half);
    if (at > 1)
        return false;
    const Vec3 met = start + way * at;
    Vec3 normal = Normalised(met - glm::clamp(met, -half, half));
    // Touching from the start. If the centre is inside the box, the difference above is zero and
    // gives no normal, so WayOut supplies it, in world space.
    if (at == 0) {
        Vec3 direction;
        const float depth = WayOut(from, radius, direction);
        if (depth > 0 && !overlapsToo)
            return false;
        if (depth > 0)
            normal = place.VectorIn(direction);
    }
    // Moving away or along the side is no hit, so a ball that overlaps can still get out.
    if (glm::dot(normal, way) >= 0)
        return false;
    touch = {at, place.turn * normal};
    return true;
}

float BoxCollider::WayOut(Vec3 from, float radius, Vec3& direction) const
{
    const Vec3 local = place.PointIn(from), away = local - glm::clamp(local, -half, half);
    const float distance = glm::length(away);
    if (distance > 1e-6f) {
        direction = place.turn * (away / distance);
        return std::max(0.0f, radius - distance);
    }
    const Vec3 left = half - glm::abs(local); // inside: by the nearest side
    const int axis = left.x < left.y ? (left.x < left.z ? 0 : 2) : (left.y < left.z ? 1 : 2);
    direction = place.turn[axis] * std::copysign(1.0f, local[axis]);
    // The centre must reach the side and then go a radius further: 0.2 from it with radius 0.5
    // gives 0.7.
    return radius + left[axis];
}

void BoxCollider::Describe(PieceBuilder& piece) const
{
    for (int corner = 0; corner < 8; ++corner) // eight points there turn as hard as the whole box
        piece.Mass(half.x * half.y * half.z, middle + (Corner(corner) - middle) * 0.57735f);

    // A lattice over the six sides, wider where there would be too many.
    const float radius = std::min({PieceBuilder::LargestBall, half.x, half.y, half.z});
    // Ball centres lie a radius inside the sides, so the balls touch them from within.
    const Vec3 inner = half - radius;
    // The second term keeps an axis to about 25 points, so each index fits the 8 bits it gets in
    // the key below.
    const float step = std::max(2 * PieceBuilder::LargestBall, (inner.x + inner.y + inner.z) / 12);
    const Int3 count = Int3{glm::ceil(2.0f * inner / step)} + 1;
    for (int z = 0; z < count.z; ++z)
        for (int y = 0; y < count.y; ++y)
            for (int x = 0; x < count.x; ++x) {
                // Only the outer layer of the lattice gets balls. An axis with a single point
                // divides by 1 instead of 0.
                const Int3 at{x, y, z};
                if (glm::any(glm::equal(at, Int3{0})) || glm::any(glm::equal(at, count - 1)))
                    piece.Ball(place.PointOut(-inner + 2.0f * inner * Vec3{at} / Vec3{glm::max(count - 1, Int3{1})}), radius,
                               x | y << 8 | z << 16);
            }
}

} // namespace Engine
