/*
 * Chooses the material of a single point in doorways, bulkheads, grates, plinths, doors and pipes,
 * from where the point lies and, for some of them, from the style and theme of the box. For
 * anything set in a passage, the point is first turned into distances across, through and up, with
 * left folded onto right so that one test draws both sides. The tests then run in order and the
 * first match wins, so small fittings have to come before the plain plating round them. Nothing is
 * remembered between calls.
 */
#include "game/facility/ShellPatterns.h"

namespace Korvane::Facility::Shell {

using enum VoxelType;

namespace {

/// Something in a passage: where a point lies across it, through it and up.
struct Passage {
    // The initialisers lean on one another, and members are set up in the order they are declared:
    // alongX has to come first, then a and h, which c needs.
    explicit Passage(const Spot& s)
        : alongX(s.box.axis == 0), a(alongX ? s.l.z : s.l.x), h((alongX ? s.size.z : s.size.x) / 2), c(std::abs(a - h)),
          w(alongX ? s.l.x : s.l.z), T(alongX ? s.size.x : s.size.z), ly(s.l.y), H(s.size.y)
    {
    }
    bool OnFace(float depth) const { return w < depth || w > T - depth; }

    bool alongX;
    float a, h, c; ///< across from one edge; half the width; from the middle
    float w, T;    ///< through it; its thickness
    float ly, H;
};

} // namespace

VoxelType Pipe(const FacilityBox& pipe, float fromMiddle, float along)
{
    // Style counts in quarters: style 4 gives a radius of 1, the same as the default. At style 1
    // the radius of 0.25 is less than the 0.28 skin, so the pipe has no metal core.
    const float radius = pipe.style <= 0 ? 1 : 0.25f * static_cast<float>(pipe.style);
    if (fromMiddle < radius - 0.28f)
        return ReinforcedMetal;
    const auto ring = [&](float period, float half) { return std::abs(Frac(along / period) - 0.5f) < half; };
    if (Band(along, 4, 0.45f))
        return pipe.axis == 2 ? PanelLight : CoreSteel;
    switch (pipe.axis) {
    case 2: return ring(3, 0.12f) ? Charcoal : PanelDark;
    case 1: return ring(2, 0.16f) ? CoreSteel : Obsidian;
    default: return ring(3, 0.1f) ? PanelLight : PanelDark;
    }
}

VoxelType OpenDoorFrame(const Spot& s)
{
    const Passage q(s);
    const int style = s.box.style, theme = s.box.theme;
    const float inner = q.h - 1.05f, lintel = q.H - 1.05f, corner = q.ly + q.c - (q.H + q.h - (style == 3 ? 2.15f : 1.85f));
    const bool lip = q.ly < 0.28f, core = q.w >= 0.58f && q.w <= q.T - 0.58f, face = q.OnFace(0.32f);
    const VoxelType accent = theme == 2 ? EmergencyLamp : theme == 3 ? TrimGold : theme == 4 ? FaultyLamp : TrimCyan;
    const VoxelType lamp = theme == FrameTheme::Jammed ? FaultyLamp : SkyPanel, inside = lip ? CoreSteel : ReinforcedMetal;

    if (q.c < inner && !lip && q.ly < lintel && corner < 0 && (style != 0 || q.c - q.ly < q.h - 1.25f))
        return Air;
    if (!core && q.c <= std::min(q.h - 1.25f, 1.85f) && q.ly >= lintel && q.ly < lintel + 0.42f)
        return lamp;
    if (face) {
        if (q.ly >= q.H - 0.45f &&
            (style == 2 ? std::abs(q.c - (q.h - 1.15f)) <= 0.45f && q.ly < q.H - 0.15f : q.c <= 0.85f && q.ly < q.H - 0.18f))
            return accent;
        if (style == 3) {
            if (corner >= 0.05f && corner <= 0.48f && q.ly >= q.H - 2.4f && q.ly <= q.H - 0.9f)
                return accent;
            if (q.c >= inner && q.ly <= 2.15f)
                return Band(q.ly, 0.75f, 0.25f) ? CoreSteel : PanelDark;
        } else if (q.c >= q.h - 0.68f && q.c <= q.h - 0.28f && q.ly >= 1.85f && q.ly <= 4.35f) {
            if (style == 0)
                return lamp;
            // Slots repeat every 0.65 and are lit for the first half. Below 3 that leaves style 1
            // two lamps up each jamb, at 1.85 to 2.175 and 2.5 to 2.825.
            const float slot = Frac((q.ly - 1.85f) / 0.65f);
            if (style == 1 && q.ly < 3 && (lip || slot < 0.5f || core))
                return slot < 0.5f ? lamp : inside;
        }
    }
    if (lip || core)
        return inside;
    if (q.c < inner + 0.26f || (q.ly >= lintel && q.ly < lintel + 0.26f) || (corner >= 0 && corner < 0.26f))
        return CoreSteel;
    return face && q.c < 2.4f && q.ly > q.H - 0.55f ? HullWhite : PanelLight;
}

namespace {

VoxelType BulkheadFrame(const Passage& q, float corner, float lintel, bool outer, bool middle)
{
    // The divider is 0.24 wide, once per unit, at 0.5 and 1.5 to either side. c is at most 2 here,
    // so adding 2 keeps the argument of Frac from going below zero.
    if (middle && q.c <= std::min(q.h - 1.3f, 2.0f) && q.ly >= lintel && q.ly < q.H - 0.7f)
        return std::abs(Frac(q.a - q.h + 2) - 0.5f) > 0.12f ? SkyPanel : Obsidian;
    if (outer) {
        if (q.c <= 1.85f && q.ly >= q.H - 0.55f && q.ly < q.H - 0.15f)
            return EvenQuarter(q.ly) ? Obsidian : CoreSteel;
        if (q.c >= q.h - 0.85f && q.c <= q.h - 0.35f && q.ly >= 0.55f && q.ly <= 2.85f && Frac((q.ly - 0.55f) / 0.8f) < 0.55f)
            return SkyPanel;
        if (q.ly >= 0.12f && q.ly < 0.38f && q.c <= 1.55f)
            return TrimCyan;
    }
    if (!middle)
        return ReinforcedMetal;
    if (q.c >= q.h - 0.9f && (q.ly < q.H - 1.35f || q.ly >= q.H - 1.05f))
        return corner < 0.28f ? CoreSteel : PanelLight;
    return CoreSteel;
}

VoxelType BulkheadLeaf(const Passage& q, bool outer, bool middle)
{
    if (!middle)
        return CrackedConcrete; // here a weapon gets through
    // The seam runs level to 1.85 from the middle, drops 1.05 over the next unit and is level
    // again. With H at 6 it goes from 3.24 down to 2.19.
    const float seam = 0.54f * q.H - 1.05f * std::clamp(q.c - 1.85f, 0.0f, 1.0f);
    if (std::abs(q.ly - seam) < 0.28f)
        return CoreSteel;
    const bool upper = q.c >= 1.95f && q.c <= q.h - 1.35f && q.ly >= seam - 0.95f && q.ly < seam - 0.28f;
    const bool lower = q.c >= 1.35f && q.c <= q.h - 1.25f && q.ly >= 0.45f && q.ly < 1.15f;
    if (upper || lower) {
        const bool striped = (upper && q.c >= 2.15f && q.c <= q.h - 1.55f && q.ly >= seam - 0.82f) ||
                             (lower && q.c >= 1.55f && q.c <= q.h - 1.45f && q.ly <= 1);
        // a rather than c goes into the stripes, so they slant the same way on both halves of the
        // door instead of meeting in a V.
        return striped ? DoorStripe(q.ly + q.a, 1) : CoreSteel;
    }
    if (q.c <= 1.75f && q.ly >= seam - 1.05f && q.ly < seam - 0.28f)
        return q.ly >= seam - 0.72f && q.ly < seam - 0.46f && q.c <= 1.35f ? TrimGold : HullWhite;
    if (q.c <= 0.65f && q.ly >= 0.65f && q.ly < seam - 1.15f)
        return q.c < 0.25f ? Obsidian : CoreSteel;
    if (q.ly > seam + 0.55f && outer && q.c <= q.h - 1.65f)
        return HullWhite;
    return outer ? PanelLight : PanelDark;
}

} // namespace

VoxelType Bulkhead(const Spot& s)
{
    const Passage q(s);
    // outer lies within middle: both are true near a face, and neither holds deeper than 0.55 from
    // both faces, where the leaf turns to cracked concrete.
    const bool outer = q.OnFace(0.3f), middle = q.OnFace(0.55f);
    const float corner = q.ly + q.c - (q.H + q.h - 2.1f), lintel = q.H - 1.15f;
    return q.c >= q.h - 1.15f || q.ly < 0.4f || q.ly >= lintel || corner >= 0 ? BulkheadFrame(q, corner, lintel, outer, middle)
                                                                              : BulkheadLeaf(q, outer, middle);
}

VoxelType Grate(const Spot& s)
{
    const Passage q(s);
    const float corner = q.ly + q.c - (q.H + q.h - 1.85f);
    if (q.c < q.h - 1 && q.ly >= 0.5f && q.ly < q.H - 1 && corner < 0) {
        // Bars stand only in a layer about 0.5 thick at half depth, or through the whole of a
        // grate of 0.75 or less. They are 0.255 wide every 0.75, which leaves square holes of
        // 0.495.
        const bool plate = std::abs(q.w - q.T / 2) <= 0.26f || q.T <= 0.75f;
        return plate && (Frac(q.a / 0.75f) < 0.34f || Frac(q.ly / 0.75f) < 0.34f) ? ReinforcedMetal : Air;
    }
    const bool face = q.OnFace(0.28f) || q.T <= 0.6f;
    if (face && q.c <= 1.55f && q.ly >= q.H - 0.95f && q.ly < q.H - 0.55f)
        return SkyPanel;
    if (!face)
        return ReinforcedMetal;
    if (q.c >= q.h - 0.72f && q.c <= q.h - 0.3f && q.ly >= 1.5f && q.ly <= q.H - 2 && Band(q.ly, 0.75f, 0.26f))
        return Obsidian;
    const bool lining = q.c < q.h - 0.72f || q.ly < 0.75f || (q.ly >= q.H - 1 && q.ly < q.H - 0.72f) || corner < 0.26f;
    return lining ? CoreSteel : PanelLight;
}

VoxelType Plinth(const Spot& s)
{
    const float edge = s.ToSides();
    // The stripes follow the world position, not the box, so they keep step from one plinth to the
    // next.
    if (s.l.y > s.size.y - 0.25f)
        return edge < 0.75f ? Stripe(s.p.x + s.p.z, 1) : FloorPlate;
    if (edge < 0.25f)
        return std::abs(s.l.y - s.size.y / 2) < 0.25f ? Conduit : PanelDark;
    return Concrete;
}

VoxelType PersonnelDoor(const Spot& s)
{
    const float a = s.box.axis != 0 ? s.l.x : s.l.z, width = s.box.axis != 0 ? s.size.x : s.size.z, H = s.size.y, ly = s.l.y;
    if (a < 0.5f || a >= width - 0.5f || ly < 0.25f || ly >= H - 0.5f)
        return CoreSteel;
    const float c = std::abs(a - width / 2);
    if (ly >= H - 0.75f && c < 0.75f)
        return LightPanel;
    return c < 0.25f ? Obsidian : c < 0.75f && std::abs(ly - 0.48f * H) < 0.25f ? PanelLight : PanelDark;
}

VoxelType SecretVaultDoor(const Spot& s, float depth)
{
    const Passage q(s);
    // Distance from a central box, zero inside it. The floors of 0.5 and 1 keep that box from
    // shrinking away in a small door. At 0.5 past it both ways rim is 0.71, over the limit of
    // 0.65, so the outline loses its corner.
    const float rim = glm::length(glm::max(Vec2{q.c - std::max(q.h - 1.65f, 0.5f), q.ly - std::max(q.H - 1.65f, 1.0f)}, Vec2{0}));
    const bool outline = q.c < q.h - 1.15f && q.ly >= 0.35f && q.ly < q.H - 1.15f && rim < 0.65f;
    const float wheel = std::min(q.h - 1.45f, 2.75f), up = std::abs(q.ly - q.H / 2);
    const bool onWheel = q.c <= wheel && up <= 1.3f;
    const auto wheelFace = [&] {
        return q.c < 0.14f ? Obsidian : up >= 1.04f || q.c >= wheel - 0.26f ? CoreSteel : DoorStripe(q.ly + q.a, 1);
    };

    if (depth >= 0) {
        if (!outline)
            return depth < 0.28f ? PanelLight : CoreSteel;
        if (depth >= 0.28f)
            return q.c < 0.2f && Band(q.ly, 2, 0.25f) ? CoreSteel : CrackedConcrete;
        if (onWheel)
            return wheelFace();
        if (q.c <= 0.92f) {
            if (q.c < 0.14f || q.c >= 0.76f)
                return Charcoal;
            return up < 1.45f || up > 2.35f ? HullWhite : EvenQuarter(q.c) ? Obsidian : CoreSteel;
        }
        if (q.c < wheel - 0.1f)
            return PanelLight;
        // up and c are both folded, so this one line draws four struts. They leave the plate 1.05
        // above and below mid-height and move 1.1 further from it for each unit outwards.
        return std::abs(up - ((q.c - wheel) * 1.1f + 1.05f)) < 0.22f ? Obsidian : PanelLight;
    }

    if (outline) {
        // Below zero is in front of the door. The plate stands out 0.22 and the white column 0.18;
        // past those the outline is open, so the door sits back within its surround.
        if (onWheel && depth >= -0.22f)
            return wheelFace();
        if (depth >= -0.18f && q.c <= 0.88f)
            return q.c < 0.14f ? Obsidian : HullWhite;
        return Air;
    }
    if (rim > 1.85f)
        return Air;
    if (q.c <= 1.45f && q.ly >= q.H - 1.15f && q.ly < q.H - 0.72f)
        return SkyPanel;
    if ((std::abs(q.c - (q.h - 1.25f)) <= 0.45f && q.ly >= q.H - 0.55f && q.ly < q.H - 0.25f) ||
        (q.c >= q.h - 0.48f && q.c <= q.h - 0.15f && q.ly >= q.H - 2.35f && q.ly <= q.H - 1.45f))
        return TrimCyan;
    if (q.c >= q.h - 0.85f && q.c <= q.h - 0.35f && q.ly >= 2.15f && q.ly <= 3.95f)
        return EvenQuarter(q.ly) ? Obsidian : CoreSteel;
    return rim >= 0.9f && q.ly > 1.8f ? HullWhite : PanelLight;
}

} // namespace Korvane::Facility::Shell
