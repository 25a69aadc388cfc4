/*
 * Measures how far a point lies from the wall of a space, negative in its air, and derives the
 * outward normal from that. A shape is mostly an overlap of simple parts: the largest of their
 * distances wins, so one part that excludes a point is enough. `SpaceSdf` picks the shape and
 * hands it a `Place` with the measures the shapes share; `SpaceNormal` samples it around a point.
 * Some shapes give only approximate distances, so search along them in small steps.
 */
#include "game/facility/SpaceShape.h"

#include <limits>

namespace Korvane::Facility {
namespace {

constexpr float Slant = 0.70710677f; ///< of a 45° bevel

float Most(std::initializer_list<float> values) { return std::max(values); }

/// What all shapes are made of: the point from the box's middle, and half the box.
struct Place {
    // Half sizes stay at 0.5 or more because shapes divide by them; `D` keeps the true size.
    // Members are set in the order of declaration, and `k` needs `m`, which needs `h`.
    Place(Vec3 p, const FacilityBox& box)
        : box(box), l(p - box.Center()), a(glm::abs(l)), h(glm::max(box.Size() * 0.5f, Vec3{0.5f})), m(std::min(h.x, h.z)),
          k(std::min(m, h.y)), D(BoxSdf(p, box)), W(a.y - h.y)
    {
    }

    float Round() const { return m * (std::sqrt(l.x * l.x / (h.x * h.x) + l.z * l.z / (h.z * h.z)) - 1); }
    float FloorEdge() const { return -l.y - h.y; } ///< 0 at the floor, negative above
    float CeilingEdge() const { return l.y - h.y; }
    float Sides() const { return std::max(a.x - h.x, a.z - h.z); }
    bool AlongX() const { return box.axis == 0; }
    float Across() const { return AlongX() ? a.z : a.x; }
    float HalfAcross() const { return AlongX() ? h.z : h.x; }

    const FacilityBox& box;
    Vec3 l, a, h;
    float m, k, D, W;
};

float Octagon(const Place& s)
{
    // The sum of two edge distances is a 45° plane, which `Slant` scales back to metres. With k =
    // 10 the lower bevel starts 2 m up the wall.
    return Most({s.D, (s.FloorEdge() + s.Sides() + 0.2f * s.k) * Slant, (s.CeilingEdge() + (s.a.z - s.h.z) + 0.36f * s.k) * Slant,
                 ((s.a.x - s.h.x) + s.CeilingEdge() + 0.36f * s.k) * Slant,
                 (s.a.x + s.a.z - (s.h.x + s.h.z) + 0.44f * s.m) * Slant});
}

float HexTunnel(const Place& s)
{
    // This `k` goes by the tunnel's width, not its length. At 4 the upper bevel leaves the wall
    // 0.34 * 4 / 0.65 = 2.1 m below the ceiling.
    const float out = s.Across() - s.HalfAcross(), k = std::min(s.HalfAcross(), s.h.y);
    return Most({s.D, 0.65f * s.CeilingEdge() + 0.76f * out + 0.34f * k, 0.69f * s.FloorEdge() + 0.72f * out + 0.24f * k});
}

float Dome(const Place& s)
{
    const float round = s.Round();
    if (s.l.y < 0)
        return Most({s.W, round, s.FloorEdge() * Slant + round * Slant + 0.16f * s.k});
    // With radii of 1.15 the vault meets the round wall 0.49 of `h.y` above the middle; up to
    // there the wall stays upright.
    const Vec3 q = s.l / Vec3{1.15f * s.h.x, s.h.y, 1.15f * s.h.z};
    return Most({s.W, round, s.k * (glm::length(q) - 1)});
}

float Diamond(const Place& s)
{
    // 0 at the centre, 1 at the middle of a wall, 2 in a corner. The roof is down to 0.63 of `h.y`
    // at 1, and corners are cut off beyond 1.38.
    const float sum = s.a.z / s.h.z + s.a.x / s.h.x;
    return Most({s.D, (s.FloorEdge() + s.Sides() + 0.22f * s.k) * Slant, s.l.y + s.h.y * (0.42f * sum - 1.05f),
                 0.62f * s.m * (sum - 1.38f)});
}

float DonutRing(const Place& s)
{
    const float core = 0.34f * s.m + 0.45f * std::max(0.0f, s.a.y - (s.h.y - 2));
    return Most({s.D, (s.CeilingEdge() + s.Sides() + 0.3f * s.k) * Slant, (s.a.x + s.a.z - (s.h.x + s.h.z) + 0.4f * s.m) * Slant,
                 core - std::sqrt(s.l.x * s.l.x + s.l.z * s.l.z)});
}

float SlantedHull(const Place& s)
{
    const float k = std::min(s.h.x, s.h.y);
    return Most({s.D, ((s.a.x - s.h.x) + s.FloorEdge() + 0.22f * k) * Slant,
                 0.92f * (s.l.y - (s.h.y - 0.22f * s.h.y * s.l.x / s.h.x - 0.14f * s.h.y * s.l.z / s.h.z)),
                 std::abs(s.l.x - 0.24f * s.l.y) - 0.92f * s.h.x});
}

float DoubleDonut(const Place& s)
{
    const float r = std::sqrt(s.l.x * s.l.x + s.l.z * s.l.z), round = s.Round();
    const float hall = Most({s.W, round, (s.CeilingEdge() + round + 0.22f * s.k) * Slant});
    const float core = 0.22f * s.m - r, ring = 0.06f * s.m - std::abs(r - 0.58f * s.m);
    // Negative in passages 5.6 m wide along both axes, up to 2.2 m below the ceiling. The `min`
    // below lets them open the ring wall but not the core.
    const float gaps = std::max(std::min(s.a.x, s.a.z) - 2.8f, s.l.y - (s.h.y - 2.2f));
    return std::max(hall, std::max(core, std::min(ring, gaps)));
}

float Cylinder(const Place& s)
{
    constexpr float None = -100;
    const float round = s.Round();
    return Most({s.W, round, s.l.y > 0.45f * s.h.y ? (s.CeilingEdge() + round + 0.24f * s.k) * Slant : None,
                 s.l.y < -0.55f * s.h.y ? (s.FloorEdge() + round + 0.16f * s.k) * Slant : None});
}

float Trapezoid(const Place& s)
{
    const float height = 2 * s.h.y, w = s.HalfAcross(), lean = 0.58f * w;
    // Narrows from `w` at the floor to 0.42 `w` at the ceiling: for w = 10 it is 7.1 halfway up.
    const float half = w * (1 - 0.58f * (s.l.y + s.h.y) / std::max(height, 1.0f));
    return std::max(s.D, (s.Across() - half) * height / std::max(std::sqrt(height * height + lean * lean), 1.0f));
}

} // namespace

float BoxSdf(Vec3 p, const FacilityBox& box)
{
    const Vec3 q = glm::abs(p - box.Center()) - box.Size() * 0.5f;
    return glm::length(glm::max(q, Vec3{0})) + std::min(std::max({q.x, q.y, q.z}), 0.0f);
}

float SpaceSdf(Vec3 p, const FacilityBox& box)
{
    if (box.shape == BoxShape::Box || (box.kind != BoxKind::Room && box.kind != BoxKind::Corridor))
        return BoxSdf(p, box);
    const Place s(p, box);
    switch (box.shape) {
    case BoxShape::Octagon: return Octagon(s);
    case BoxShape::HexTunnel: return HexTunnel(s);
    case BoxShape::Dome: return Dome(s);
    case BoxShape::Diamond: return Diamond(s);
    case BoxShape::DonutRing: return DonutRing(s);
    case BoxShape::SlantedHull: return SlantedHull(s);
    case BoxShape::DoubleDonut: return DoubleDonut(s);
    case BoxShape::Cylinder: return Cylinder(s);
    case BoxShape::Trapezoid: return Trapezoid(s);
    case BoxShape::RingGallery: return std::max(std::sqrt(s.l.x * s.l.x + s.l.z * s.l.z) - s.m, s.W);
    default: return s.D;
    }
}

Vec3 SpaceNormal(const FacilityBox& box, Vec3 p)
{
    constexpr float Step = 0.25f;
    Vec3 slope{0};
    // The four directions sum to zero, so the value common to the samples cancels and the slope
    // remains. Where that vanishes, as in the middle of a cube, `Up` avoids a division by zero.
    for (const Vec3 way : {Vec3{1, -1, -1}, Vec3{-1, -1, 1}, Vec3{-1, 1, -1}, Vec3{1, 1, 1}})
        slope += way * SpaceSdf(p + way * Step, box);
    const float squared = glm::dot(slope, slope);
    return squared > std::numeric_limits<float>::min() ? slope / std::sqrt(squared) : Up;
}

HallMeasures::HallMeasures(const FacilityBox& hall)
{
    const Vec3 size = hall.Size();
    radius = std::min(size.x, size.z) / 2;
    height = size.y;
    deck = height >= 24 ? 14 : std::floor(height / 2);
    centre = radius * CentreShare;
    drum = centre * 0.6f;
    // Without a drum, this takes the slice at deck height of a ball of radius `centre` whose
    // middle is on the floor. A radius of 40 gives centre 16.8, a slice of 9.3 at deck 14 and a
    // landing of 11.8.
    landing = hall.Style() == BoxStyle::HallDrum ? drum + 2 : std::sqrt(std::max(0.0f, centre * centre - deck * deck)) + 2.5f;
}

} // namespace Korvane::Facility
