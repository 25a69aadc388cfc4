/*
 * Chooses the material of points in two kinds of great room: a rectangular one with piers, and
 * round halls built about an axis. Both have one function for the enclosing faces and one for what
 * stands inside. In a round hall a point becomes radius, angle and height; ribs and walkways are
 * settled first, then the lamp ring and the machine in the middle, which hands points outside
 * itself to the rings of furniture. Air means that nothing stands there. Nothing is kept between
 * calls, so what looks random is worked out again from the hall itself.
 */
#include "engine/core/Angles.h"
#include "game/facility/ShellPatterns.h"
#include "game/facility/SpaceShape.h"

namespace Korvane::Facility::Shell {

using enum VoxelType;

// ---- The server cathedral -------------------------------------------------------------------------------------------

namespace {

constexpr float PierPeriod = 6, PierWidth = 1.5f;

/// Where a point lies in the rhythm of piers, which is centred on its wall.
float PierPhase(float u, float length) { return Within(u - Within(length, PierPeriod) / 2, PierPeriod); }

} // namespace

VoxelType CathedralSurface(const Spot& s, float depth)
{
    const Face face = FaceAt(s);
    if (s.box.kind == BoxKind::Skylight)
        return face.side == Face::Ceiling ? SkyPanel : Charcoal;
    if (face.side == Face::Floor && s.box.kind != BoxKind::Pit)
        return Band(s.p.x, 4, 0.25f) || Band(s.p.z, 4, 0.25f) ? Charcoal : PanelDark;
    if (s.box.kind == BoxKind::Pit || face.side == Face::Ceiling || s.l.y < 1)
        return Charcoal;
    const bool wallX = face.side == Face::WallX;
    const float u = wallX ? s.l.z : s.l.x, phase = PierPhase(u, wallX ? s.size.z : s.size.x), ly = s.l.y;
    const bool between = phase >= 2 && phase < 5.5f;
    if (between && ly >= 2 && ly < s.size.y - 6)
        return ServerWall;
    if (between && depth < 0.25f && ly >= 1.5f && ly < 1.75f && Frac(u / 4) < 0.2f)
        return TrimCyan;
    return Band(ly, 4, 0.25f) ? Charcoal : PanelDark;
}

VoxelType CathedralInterior(const Spot& s)
{
    const float ly = s.l.y, H = s.size.y, edge = s.ToSides();
    if (s.box.kind == BoxKind::Pit) { // a terraced funnel with a golden lip
        // Terraces are 1 wide and drop 0.5 each: at 2.3 from the sides the step lies at H - 1.25.
        // The outermost lies 0.25 below the rim.
        const float step = H - 0.25f - 0.5f * std::floor(edge);
        if (ly >= step)
            return Air;
        return ly >= step - 0.25f && edge < 1 && Frac(edge) > 0.75f ? TrimGold : Charcoal;
    }
    if (s.box.kind == BoxKind::Skylight)
        return ly < 1 && Band(s.l.x, 1, 0.25f) ? Charcoal : Air;
    if (ly > H - 2.5f && edge < 1.5f)
        return Charcoal;
    // The piers deepen from 1.25 to 2 in the top 9. They use the same PierPhase as
    // CathedralSurface, so its server panels fall between them; change one and the other has to
    // follow.
    const float deep = ly > H - 9 ? 2 : 1.25f;
    const bool pier = (std::min(s.l.x, s.size.x - s.l.x) < deep && PierPhase(s.l.z, s.size.z) < PierWidth) ||
                      (std::min(s.l.z, s.size.z - s.l.z) < deep && PierPhase(s.l.x, s.size.x) < PierWidth);
    return pier ? Charcoal : Air;
}

// ---- Giant halls ----------------------------------------------------------------------------------------------------

namespace {

/// A point in a round hall: how far from its axis, how high, and in which direction, 0° to 360°.
struct InHall {
    explicit InHall(const Spot& s) : hall(s.box), box(s.box), h(s.l.y)
    {
        const Vec3 from = s.p - s.box.Center();
        x = from.x;
        z = from.z;
        r = std::sqrt(x * x + z * z);
        deg = glm::degrees(Atan2(z, x)) + 180;
        arc = glm::radians(deg) * r;
    }
    /// Upright ribs 1.5 m wide, one every 15°.
    bool Rib() const
    {
        // A fixed width means fewer degrees further out: 1.5 at a radius of 30 is about 2.9°. The
        // floor of 1 avoids dividing by zero on the axis.
        const float width = glm::degrees(HallMeasures::RibWidth / std::max(r, 1.0f));
        return Band(deg + 7.5f + width / 2, HallMeasures::RibDegrees, width);
    }
    /// Lines of 0.25 m or so up the wall of something round, one every `every` degrees.
    bool Line(float radius, float width, float every, float from = 0) const
    {
        // radius must be above zero, which callers near the axis see to themselves.
        const float wide = glm::degrees(width / radius);
        return Band(deg - from + wide / 2, every, wide);
    }

    HallMeasures hall;
    const FacilityBox& box;
    float x, z, r, h, deg, arc;
};

VoxelType Trim(int theme) { return theme == 2 ? Moss : theme == 3 ? HullCrimson : PanelLight; }

enum class RingKind { Racks, Consoles, Pipes, Tanks };

// Each point asks this anew, so the answer must depend on nothing but the hall and the ring: a
// kind that varied between calls would tear a ring into specks. Ring 0, the outermost, is racks
// whatever the hash would say.
RingKind KindOf(const FacilityBox& hall, int ring)
{
    if (ring == 0)
        return RingKind::Racks;
    const auto whole = [](float x) { return static_cast<uint32_t>(Round(x)); };
    uint32_t hash = whole(hall.min.x) * 0x6E050B01u + whole(hall.min.z) * 0x7F3DD499u + whole(hall.min.y) * 0x750FDBF5u +
                    (static_cast<uint32_t>(ring) * 7919u + static_cast<uint32_t>(hall.style)) * 0x52EAAEBBu + 0x4599C793u;
    hash ^= hash >> 16;
    hash *= 0x7FEB352Du;
    hash ^= hash >> 15;
    hash *= 0x846CA68Bu;
    hash ^= hash >> 16;
    if (hall.Style() == BoxStyle::HallBrain)
        return hash % 3 == 0 ? RingKind::Consoles : RingKind::Racks;
    // Two bits pick from all four kinds, so RingKind has to keep exactly four entries, numbered
    // from 0, and reordering them refurnishes the halls.
    return static_cast<RingKind>(hash & 3);
}

/// Rings of furniture round the middle, with four aisles.
VoxelType Rings(const InHall& q, float outer, float inner)
{
    constexpr float Ring = HallMeasures::Ring;
    if (q.h > 6 || q.r < inner || q.r >= outer)
        return Air;
    // Rings are counted from the outside in, so k grows towards the middle, and racks and tanks
    // get taller with it.
    const int k = Floor((outer - q.r) / Ring);
    // o runs inwards from 1 past the outer edge of the ring, so the first 1 of each ring is below
    // zero and stays free to walk in.
    const float start = outer - Ring * (k + 1), aisle = glm::degrees(3 / q.r), o = outer - q.r - Ring * k - 1, h = q.h;
    if (start < inner || Band(q.deg + aisle / 2, 90, aisle) || o < 0)
        return Air;
    // Distance round the ring, measured at one fixed radius so that the ends of racks and consoles
    // run straight at the axis. It jumps where deg passes from 360 to 0, but an aisle lies there
    // and no furniture is cut.
    const float e = glm::radians(q.deg) * (start + 1.25f);
    switch (KindOf(q.box, k)) {
    case RingKind::Racks: {
        const float top = 2.5f + 0.75f * k;
        if (h >= top || o < 0.5f || o >= 2 || !Band(e, 4, 3.25f))
            return Air;
        if (h < 0.25f || h >= top - 0.25f || Band(e, 4, 0.25f) || Band(e - 3, 4, 0.25f))
            return Charcoal;
        return o < 0.75f || o >= 1.75f ? ServerWall : PanelDark;
    }
    case RingKind::Consoles: {
        const float top = 1 + 0.5f * (o - 0.75f);
        if (o < 0.75f || o >= 1.75f || !Band(e, 3, 2.25f) || h >= top)
            return Air;
        return h >= top - 0.25f ? MonolithSteel : PanelDark;
    }
    case RingKind::Pipes:
        if (glm::distance(Vec2{o, h}, Vec2{0.75f, 0.75f}) <= 0.5f || glm::distance(Vec2{o, h}, Vec2{1.75f, 1.5f}) <= 0.5f)
            return Band(e, 6, 0.25f) ? PanelLight : CoreSteel;
        return o >= 0.5f && o < 2 && h < 1.5f && Band(e - 1.5f, 3, 0.25f) ? Charcoal : Air;
    default: {
        const float top = 3 + 0.5f * k, middle = 4 * std::floor(e / 4) + 2;
        if (h >= top || glm::distance(Vec2{o, e}, Vec2{1.25f, middle}) > 1.1f)
            return Air;
        return h >= top - 0.25f ? Charcoal : h >= 1.5f && h < 1.75f ? HazardYellow : MonolithSteel;
    }
    }
}

VoxelType LampRing(const InHall& q)
{
    const float H = q.hall.height;
    if (glm::distance(Vec2{q.r, q.h}, Vec2{8, H - 3}) < 0.75f)
        return q.h < H - 3.25f ? GrowLight : CoreSteel;
    return q.r > 7.75f && q.r < 8.25f && q.h > H - 3 && Band(q.deg + 2, 90, 4) ? CoreSteel : Air;
}

VoxelType LandingPost(const InHall& q)
{
    const float from = q.hall.landing - 1.5f;
    // Starting at 22.5° keeps the posts out of the four aisles, which lie at multiples of 90°.
    return q.h < q.hall.deck - 0.5f && q.r >= from && q.r < from + 0.25f && q.Line(from, 0.25f, 45, 22.5f) ? CoreSteel : Air;
}

VoxelType Drum(const InHall& q)
{
    // The drum widens by 0.8 for each unit within 3 of floor or ceiling, which makes 2.4 at the
    // floor. Rings stop at drum + 3.4, so 1 stays clear round its foot.
    const float flare = std::max({3 - q.h, q.h - (q.hall.height - 3), 0.0f}), radius = q.hall.drum + 0.8f * flare;
    if (q.r > radius)
        return Rings(q, q.hall.centre, q.hall.drum + 3.4f);
    if (q.r < radius - 0.5f)
        return Charcoal;
    if (q.Line(q.r, 1, 30))
        return CoreSteel;
    if (Band(q.h, 4, 0.5f))
        return Charcoal;
    return Band(q.h - 2, 4, 0.75f) && Band(q.arc, 1.5f, 0.75f) ? HallLight : MonolithSteel;
}

VoxelType FusionSphere(const InHall& q)
{
    constexpr float Middle = 11, Radius = 6;
    const float up = q.h - Middle, away = std::sqrt(q.r * q.r + up * up);
    if (away < Radius) {
        if (away < Radius - 0.5f)
            return Charcoal;
        if (std::abs(up) < 0.5f)
            return Band(glm::radians(q.deg) * Radius, 1.5f, 0.75f) ? CoreGlow : Charcoal;
        return Band(q.h - 5, 2, 0.25f) || q.Line(std::max(q.r, 0.25f), 0.25f, 30) ? Charcoal : MonolithSteel;
    }
    if (q.h < Middle && q.r < 3 + std::max(2 - q.h, 0.0f))
        return Band(q.deg + 5, 45, 10) ? CoreSteel : Charcoal;
    if (q.h >= Middle && q.r < 1.25f)
        return CoreSteel;
    if (glm::distance(Vec2{q.r, q.h}, Vec2{9.5f, Middle}) < 1.1f)
        return q.r < 8.75f && std::abs(up) < 0.25f ? Conduit : Band(q.deg + 3, 30, 6) ? PanelLight : CoreSteel;
    // Legs 1 wide, since 1 / 9.5 radians is 6.031°, and half of that centres them on 45°, 135° and
    // so on, between the aisles.
    if (std::abs(q.r - 9.5f) < 0.5f && q.h < Middle && Band(q.deg - 45 + 3.0155673f, 90, 6.0311346f))
        return CoreSteel;
    return Rings(q, q.hall.centre, 11.5f);
}

VoxelType PumpTower(const InHall& q)
{
    if (q.h < 13) {
        if (q.r < 5 && Band(q.h - 2.5f, 3.5f, 0.5f))
            return PanelLight;
        if (q.r < 4)
            return Charcoal;
        if (q.r < 4.5f)
            return q.Line(4.25f, 0.25f, 22.5f) ? Charcoal : MonolithSteel;
    } else if (q.h < 17) {
        if (q.r < 3)
            return q.h < 13.5f ? HazardYellow : Band(q.h, 1, 0.25f) ? Charcoal : PanelDark;
    } else if (q.r < 1) {
        return CoreSteel;
    }
    // At 30° this is 7.5, past the pipe at 22.5°; it stays within 45 either way.
    const float toPipe = Within(q.deg - 22.5f + 45, 90) - 45; // degrees to the nearest of four upright pipes
    // The point as seen from that pipe, 5.75 out: x along the radius, y sideways. One test thus
    // serves all four.
    const Vec2 apart{q.r * std::cos(glm::radians(toPipe)) - 5.75f, q.r * std::sin(glm::radians(toPipe))};
    const bool collar = Band(q.h, 4, 0.25f);
    if (glm::length(apart) < (collar ? 1.25f : 1))
        return collar ? PanelLight : CoreSteel;
    if (q.r >= 4.5f && q.r < 5.75f && glm::length(Vec2{apart.y, q.h - 6}) < 0.75f)
        return CoreSteel;
    return Rings(q, q.hall.centre, 7.5f);
}

VoxelType BrainCase(const InHall& q)
{
    if (q.h < 3) {
        if (q.r < 5.75f)
            return q.h >= 2.75f ? FuelMistCyan : Band(q.h, 1, 0.25f) ? Charcoal : MonolithSteel;
        return q.r > 6 && !q.Line(6.25f, 0.25f, 22.5f) && !Band(q.h, 1, 0.25f) ? MonolithSteel : Charcoal;
    }
    if (q.h >= 17)
        return q.r < 1.5f ? CoreSteel : Air;
    if (q.h >= 15)
        return q.r < 5.75f && q.h < 15.25f ? FuelMistCyan : q.r > 6 ? MonolithSteel : Charcoal;
    if (q.r > 6.25f)
        return Band(q.deg + 1.1018419f, 45, 2.2036839f) ? CoreSteel : Air;

    // scaled is 1 on the skin of an ellipsoid centred at height 9.5, so the brain spans 6.3 to
    // 12.7.
    const float up = q.h - 9.5f, scaled = glm::length(Vec3{q.x / 4.2f, up / 3.2f, q.z / 4.8f});
    if (scaled >= 1)
        return q.r < 0.75f && up < 0 ? BrainFold : q.r < 0.25f && up >= 0 ? Conduit : Air;
    // The cleft between the halves comes before the solid inside, or it would be filled from 0.8
    // inwards.
    if (std::abs(q.x) < 0.25f && q.h > 9 && scaled > 0.45f)
        return Air;
    if (scaled < 0.8f)
        return Brain;
    // Two warped waves are added and a fold is drawn where the sum is near zero, which gives
    // winding lines. The sum depends on position alone, so they join up between points.
    const float fold =
        std::sin(2.6f * q.x + 1.7f * std::sin(1.9f * q.z)) + std::sin(3.1f * q.h + 1.4f * std::sin(q.x + 2.3f * q.z));
    return std::abs(fold) < 0.28f ? BrainFold : Brain;
}

/// A huge brain in a case, its cables in the floor and servers around it.
VoxelType BrainHall(const InHall& q)
{
    if (q.r < 6.5f)
        return BrainCase(q);
    if (q.r < 10) {
        // Eight cables, swinging up to 6° from their line. The swing is zero at 6.5 and about 0.1°
        // at 10, so each meets the middle of a cabinet; those stand at 22.5° and every 45° after.
        const float wave = q.deg - 6 * std::sin((q.r - 6.5f) * 1.8f) - 22.5f, off = Within(wave + 22.5f, 45) - 22.5f;
        if (q.h < 0.5f && std::abs(glm::radians(off) * q.r) < 0.25f)
            return q.h >= 0.25f ? Conduit : Charcoal;
        return Air;
    }
    if (q.r < 12) {
        const float across = std::abs(glm::radians(Within(q.deg, 45) - 22.5f) * q.r);
        if (q.h >= 5 || across >= 1)
            return Air;
        if (q.h < 0.25f || q.h >= 4.75f || across >= 0.75f || Band(q.h, 1.5f, 0.25f))
            return Charcoal;
        return q.r < 10.25f || q.r >= 11.75f ? ServerWall : PanelDark;
    }
    return Rings(q, q.hall.centre, 12.5f);
}

VoxelType Centrepiece(const InHall& q)
{
    if (q.box.Style() == BoxStyle::HallDrum)
        return q.r > q.hall.centre ? Air : Drum(q);
    // Tried before the cut at centre, because the ring may reach past it.
    if (const VoxelType lamp = LampRing(q); lamp != Air)
        return lamp;
    if (q.r > q.hall.centre)
        return Air;
    if (const VoxelType post = LandingPost(q); post != Air)
        return post;
    switch (q.box.Style()) {
    case BoxStyle::HallFusion: return FusionSphere(q);
    case BoxStyle::HallPump: return PumpTower(q);
    default: return BrainHall(q);
    }
}

/// Windows behind which somebody might have worked: one in every third bay.
bool LitWindow(const InHall& q)
{
    constexpr float Bay = 15;
    const int bay = Floor(q.deg / Bay);
    // The casts go by way of int because turning a negative float straight into an unsigned is
    // undefined.
    const uint32_t place =
        static_cast<uint32_t>(static_cast<int>(q.box.min.x * 4)) + 31u * static_cast<uint32_t>(static_cast<int>(q.box.min.z * 4));
    const uint32_t hash = place * 0x833E3E29u + static_cast<uint32_t>(bay) * 0x83B58237u + 0xA9D919BFu;
    const float sill = 5 + 4.0f * (hash >> 4 & 3), aside = q.r * glm::radians(q.deg - Bay * bay - Bay / 2);
    return hash % 3 == 0 && q.h >= sill && q.h < sill + 0.5f && std::abs(aside) < 1.25f;
}

} // namespace

VoxelType HallSurface(const Spot& s)
{
    const InHall q(s);
    const int theme = s.box.theme;
    if (q.h < 0) {
        if (Band(q.r, 8, 0.25f))
            return theme >= 1 ? Trim(theme) : CoreSteel;
        // 0.2617994 is 15° in radians, so the spokes are 15° apart yet keep their width of 0.25 as
        // they run outwards.
        const bool line = Band(q.arc, q.r * 0.2617994f, 0.25f);
        return theme == 3 ? (line ? BasaltB : BasaltA) : line ? Charcoal : FloorPlate;
    }
    if (q.h >= q.hall.height) {
        if (q.r >= 0.7f * q.hall.radius && q.r < 0.7f * q.hall.radius + 0.25f && Band(q.arc, 3, 0.25f))
            return HallLight;
        return Band(q.r, 8, 0.5f) ? Charcoal : PanelDark;
    }
    if (q.Rib())
        return CoreSteel;
    if ((Band(q.h - 2, 4, 0.25f) && Band(q.arc, 2, 0.25f)) || LitWindow(q))
        return HallLight;
    if (!Band(q.h, 4, 0.25f))
        return Band(q.h, 8, 4) ? Graphite : PanelDark;
    return theme >= 1 && Band(q.h, 8, 0.25f) ? Trim(theme) : Charcoal;
}

VoxelType HallInterior(const Spot& s)
{
    const InHall q(s);
    const float R = q.hall.radius, deck = q.hall.deck, edge = R - HallMeasures::DeckWidth;
    if (q.r > R - 0.75f && q.Rib())
        return CoreSteel;
    if (q.r >= edge) { // the walkway along the wall
        if (q.h >= deck - 0.5f && q.h < deck)
            return q.h >= deck - 0.25f ? FloorPlate : PanelDark;
        if (q.r < edge + 0.25f && q.h >= deck && q.h < deck + 0.5f)
            return q.h >= deck + 0.25f && Band(q.arc, 3, 0.25f) ? HallLight : CoreSteel;
        // Brackets under the walkway: they reach 0.6 deeper for each unit from its edge towards
        // the wall.
        if (q.h < deck - 0.5f && q.h > deck - 0.5f - 0.6f * (q.r - edge) && q.Rib())
            return CoreSteel;
    }
    // Past the centrepiece only the top 5 can hold anything more, namely the lamp ring. A landing
    // wider than centre + 1 would be cut off here, as it is tested afterwards.
    if (q.r > q.hall.centre + 1 && q.h < q.hall.height - 5)
        return Air;
    if (q.h >= deck - 0.5f && q.h < deck && q.r >= q.hall.landing - 2.75f && q.r < q.hall.landing)
        return q.h >= deck - 0.25f ? FloorPlate : CoreSteel;
    return Centrepiece(q);
}

} // namespace Korvane::Facility::Shell
