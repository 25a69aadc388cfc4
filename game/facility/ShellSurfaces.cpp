/*
 * Chooses the material for a point in the rock around a space, or in its air where something is
 * built in. `Surface` asks `FaceAt` which face lies before the point; outside shortcuts the first
 * half metre then gets the pattern for a corridor, duct or room, and what lies deeper goes to
 * `Buried`. `Interior` covers the open side and gives `Air` where nothing stands. Nothing is kept
 * between calls; neighbouring points agree through the shared box corner or the world axes. The
 * first matching test wins, so the order of tests is part of the pattern.
 */
#include "game/facility/ShellPatterns.h"
#include "game/facility/SpaceShape.h"

namespace Korvane::Facility::Shell {

using enum VoxelType;

Face FaceAt(const Spot& s)
{
    // Bevels and curves are judged by the outward normal: pointing down means floor. A 45° bevel
    // has |n.y| of 0.71 and counts as floor or ceiling, not as sloped; a wall with 0.3 stays a
    // wall and is marked sloped.
    if (s.box.shape != BoxShape::Box && s.box.Style() != BoxStyle::Cathedral) {
        const Vec3 n = SpaceNormal(s.box, s.p);
        const float steep = std::abs(n.y);
        return {n.y < -0.6f                      ? Face::Floor
                : n.y > 0.6f                     ? Face::Ceiling
                : std::abs(n.x) >= std::abs(n.z) ? Face::WallX
                                                 : Face::WallZ,
                steep > 0.22f && steep <= 0.65f};
    }
    // How far the point lies beyond the box on each axis. The largest wins: 0.3 m below the floor
    // and 0.1 m behind a wall is floor. Ties go to y, then x, so corners have one answer.
    const Vec3 outside = glm::max(-s.l, s.l - s.size);
    if (outside.y >= outside.x && outside.y >= outside.z)
        return {s.l.y < s.size.y / 2 ? Face::Floor : Face::Ceiling, false};
    return {outside.x >= outside.z ? Face::WallX : Face::WallZ, false};
}

namespace {

/// Pipes and cables inside the wall, which digging uncovers.
VoxelType Buried(const Spot& s, Face face, float u, float depth)
{
    const bool wall = face.IsWall(), floor = face.side == Face::Floor;
    const float ly = s.l.y, H = s.size.y;
    // Tested before the beams, which reach 2 m deep in walls, so that conduits run through them
    // unbroken.
    if (depth >= 1.05f && depth < 1.3f) {
        if (wall) {
            const bool run = ly > 1.25f && ly < H - 1.25f;
            // Horizontal runs start 3.25 m up and repeat every 8 m (3.25, 11.25), each with a dark
            // strip of equal thickness on top.
            const float height = Within(ly - 3.25f, 8);
            if ((run && height < 0.26f) || (ly > 0.75f && ly < H - 0.75f && Band(u + 4, 16, 0.26f)))
                return Conduit;
            if (run && height < 0.52f)
                return Obsidian;
        }
        // World coordinates, so the lines under all floors fall on one grid.
        if (floor && (Band(s.p.x + 2, 8, 0.28f) || Band(s.p.z + 2, 8, 0.28f)))
            return Conduit;
    }
    if (depth < 2 && wall) {
        if (Band(u, 8, 0.75f))
            return ReinforcedMetal;
        if (Band(ly, 4, 0.5f))
            return CoreSteel;
    }
    if (depth < 1 && floor) {
        if (Band(s.p.x, 4, 0.5f) || Band(s.p.z, 4, 0.5f))
            return ReinforcedMetal;
        if (depth < 0.85f)
            return CoreSteel;
    }
    // Ceilings match none of the tests above and are plain concrete at this depth.
    return Concrete;
}

VoxelType CorridorFloor(float a, float fromMiddle, float depth)
{
    if (fromMiddle < 0.75f)
        return Charcoal;
    if (fromMiddle < 3.25f)
        return Band(a, 0.5f, 0.25f) ? FloorPlate : Obsidian;
    if (fromMiddle < 3.5f)
        return depth < 0.25f && Band(a, 3, 0.25f) ? GlowingOre : CoreSteel;
    return Band(a, 6, 0.25f) ? Obsidian : Charcoal;
}

VoxelType CorridorCeiling(const Spot& s, float m, float fromMiddle, float depth)
{
    if (m < 1.25f || m > 5.75f)
        return Charcoal;
    // One lamp per 6 m section, 1.7 m square: `m` from 2.65 to 4.35 and 0.85 m to both sides of
    // the middle.
    if (depth < 0.25f && fromMiddle < 0.85f && std::abs(m - 3.5f) < 0.85f)
        return LightPanel;
    if (fromMiddle >= 2.5f && fromMiddle < 3)
        return Stripe(s.l.x + s.l.z, 0.9f);
    return std::abs(fromMiddle - 1.75f) < 0.4f || std::abs(m - 2) < 0.3f || std::abs(m - 5) < 0.3f ? PanelLight : Charcoal;
}

VoxelType CorridorWall(const Spot& s, float m, float depth)
{
    const float ly = s.l.y, H = s.size.y;
    if (ly < 1.75f)
        return Charcoal;
    if (ly < 2 && depth < 0.25f)
        return PanelLight;
    if (depth < 0.25f && ly >= 2 && ly < 2.25f && m >= 1.75f && m <= 4.75f)
        return Conduit;
    if (ly > H - 2.25f)
        return Charcoal;
    // From here the tests peel a panel from its rim inwards, relying on the earlier ones having
    // returned. With m = 3 and H = 10, a height of 2.4 is the dark frame, 3 the light border and 4
    // the field.
    if (ly < 2.25f || m < 1.5f || m > 5.25f)
        return PanelDark;
    if (ly < 2.55f || m < 1.8f || m > 4.95f || ly > H - 2.55f)
        return Obsidian;
    if (ly < 3.25f || ly > H - 3.25f || m < 2.1f || m > 4.65f)
        return PanelLight;
    // Both go from 0 at the field's middle to 1 at its rim; 3.375 is halfway between 2.1 and 4.65.
    // Equal values give the diagonals. The lower limit of 1 prevents a division by zero at H =
    // 6.5.
    const float tx = std::abs(m - 3.375f) / 1.275f, ty = std::abs(ly - H / 2) / std::max(H / 2 - 3.25f, 1.0f);
    return tx < 0.18f || ty < 0.18f || std::abs(tx - ty) < 0.22f ? CoreSteel : Obsidian; // a cross and an X in every panel
}

VoxelType CorridorSurface(const Spot& s, Face face, float depth)
{
    const bool alongX = s.box.axis == 0;
    // `m` has the period and origin of `e` in `CorridorInterior`, so the frames there stand on the
    // dark joints between wall panels. Change both together.
    const float a = alongX ? s.l.x : s.l.z, width = alongX ? s.size.z : s.size.x,
                fromMiddle = std::abs((alongX ? s.l.z : s.l.x) - width / 2), m = Within(a, 6);
    return face.side == Face::Floor     ? CorridorFloor(a, fromMiddle, depth)
           : face.side == Face::Ceiling ? CorridorCeiling(s, m, fromMiddle, depth)
                                        : CorridorWall(s, m, depth);
}

VoxelType RoomFloor(const Spot& s, float depth)
{
    if (s.ToSides() < 1)
        return Stripe(s.p.x + s.p.z, 1);
    const bool onX = Band(s.p.x, 4, 0.25f), onZ = Band(s.p.z, 4, 0.25f);
    const BoxStyle style = s.box.Style();
    if (depth < 0.25f && onX && onZ) {
        if (style == BoxStyle::Engine)
            return LatticeAmber;
        if (style == BoxStyle::Fuel || style == BoxStyle::Hvac || style == BoxStyle::Lab)
            return TrimCyan;
    }
    return onX || onZ ? Charcoal : CoreSteel;
}

VoxelType RoomCeiling(const Spot& s, Face face, float depth)
{
    // Shares of an 8 m cell. The lamps are two bars 0.56 m wide, centred 3.52 and 4.48 m along z
    // and reaching from 3.04 to 4.96 m along x.
    const float o = Frac(s.l.x / 8), q = Frac(s.l.z / 8);
    if (!face.sloped && s.box.shape != BoxShape::SlantedHull && s.box.shape != BoxShape::Dome) {
        if (o > 0.38f && o < 0.62f && depth < 0.25f && std::min(std::abs(q - 0.44f), std::abs(q - 0.56f)) < 0.035f)
            return LightPanel;
        const bool striped = s.box.Style() == BoxStyle::Fuel || s.box.Style() == BoxStyle::Engine;
        if (striped && (std::abs(o - 0.22f) < 0.04f || std::abs(q - 0.22f) < 0.04f))
            return Stripe(s.p.x + s.p.z, 1.2f);
    }
    return std::min(o, q) < 0.14f ? Charcoal : PanelDark;
}

VoxelType RoomWall(const Spot& s, Face face, float u, float depth)
{
    const float ly = s.l.y, bay = Within(u, 8);
    const BoxStyle style = s.box.Style();
    // Fittings go on upright walls only. The slanted hull's x walls lean, so they are ruled out by
    // shape as well as by slope.
    const bool upright = !face.sloped && !(face.side == Face::WallX && s.box.shape == BoxShape::SlantedHull);
    if (ly < 1.25f) {
        if (depth < 0.25f && upright && ly >= 1 && bay >= 3.25f && bay < 4.75f)
            return style == BoxStyle::Engine ? AccentStrip : TrimCyan;
        return Charcoal;
    }
    if (depth < 0.25f && upright) {
        const float row = Within(ly, 8);
        // Comes before the lab's server racks, which cover the same spot, so the lamps stay
        // visible. Bays alternate: u = 3 gives CoreGlow, u = 11 LightPanel.
        if (bay >= 3 && bay < 5 && row >= 5 && row < 5.25f)
            return Floor(u / 8) % 2 == 0 ? CoreGlow : LightPanel;
        if (bay >= 2.5f && bay < 5.5f && style != BoxStyle::Lab && ly >= 2.25f && ly < 2.75f)
            return Conduit;
    }
    if (upright && style == BoxStyle::Lab && bay > 1.75f && bay < 6.25f && ly >= 2.25f && ly <= 5.5f)
        return ServerWall;
    if (Band(u, 8, 0.75f))
        return CoreSteel;
    if (Band(u, 4, 0.25f) || Band(ly, 4, 0.25f))
        return Obsidian;
    return style == BoxStyle::Lab || style == BoxStyle::Entrance ? PanelLight : Graphite;
}

} // namespace

VoxelType Surface(const Spot& s, float depth, bool inShortcut)
{
    constexpr float Skin = 0.5f;
    const Face face = FaceAt(s);
    // Runs along the wall: z on walls that face x, otherwise x.
    const float u = face.side == Face::WallX ? s.l.z : s.l.x;
    if (inShortcut)
        return depth > Skin ? CrackedConcrete : DoorStripe(face.IsWall() ? s.l.y + u : s.l.x + s.l.z, 1.4f);
    if (depth > Skin)
        return Buried(s, face, u, depth);
    if (face.sloped && depth < 0.25f && Band(u, 4, 0.5f))
        return CoreSteel;
    if (s.box.kind == BoxKind::Corridor)
        return CorridorSurface(s, face, depth);
    if (s.box.kind == BoxKind::Duct)
        return face.side == Face::Floor && !Band(s.l.x + s.l.z, 2, 0.25f) ? FloorPlate : PanelDark;
    return face.side == Face::Floor     ? RoomFloor(s, depth)
           : face.side == Face::Ceiling ? RoomCeiling(s, face, depth)
                                        : RoomWall(s, face, u, depth);
}

// ---- Built in -------------------------------------------------------------------------------------------------------

namespace {

VoxelType RoomInterior(const Spot& s)
{
    const BoxStyle style = s.box.Style();
    // Ceiling beams every 8 m. The limit of 1 m drops the one that would touch the wall at x = 0,
    // so the first stands at 8.
    if (style == BoxStyle::Fuel || style == BoxStyle::Engine)
        return s.l.y > s.size.y - 1.25f && Within(s.l.x, 8) < 1 && s.l.x > 1 && s.l.x < s.size.x - 1 ? CoreSteel : Air;
    if (style != BoxStyle::Hvac)
        return Air;
    const float dx = std::min(s.l.x, s.size.x - s.l.x), dz = std::min(s.l.z, s.size.z - s.l.z);
    if (dx < 1.25f && dz < 1.25f) // a column in each corner
        return dx >= 1 && dz >= 1 ? MistTeal : std::max(dx, dz) >= 0.75f ? CoreSteel : Charcoal;
    const bool rung = dx < 1.25f && s.l.y > 1.5f && Within(s.l.y, 8) < 0.5f && (s.l.z < 2.5f || s.l.z > s.size.z - 2.5f);
    return rung ? CoreSteel : Air;
}

VoxelType CorridorInterior(const Spot& s)
{
    const bool alongX = s.box.axis == 0;
    const float along = alongX ? s.l.x : s.l.z, length = alongX ? s.size.x : s.size.z, width = alongX ? s.size.z : s.size.x;
    if (along < 1.5f || along > length - 1.5f)
        return Air;
    // `d` counts from the middle, `a` from the nearer side wall, `e` within a 6 m section. `f`
    // adds the distances to ceiling and wall, so a limit on it cuts the upper corners at 45°.
    const float d = std::abs((alongX ? s.l.z : s.l.x) - width / 2), e = Within(along, 6), a = width / 2 - d, ly = s.l.y,
                H = s.size.y, f = H - ly + a;
    if (ly < 0.5f && d < 0.5f && (ly < 0.25f || d < 0.25f)) // a rail along the middle
        return Band(along, 1.5f, 0.25f) ? Obsidian : ly < 0.25f && std::abs(e - 3) < 0.14f ? TrimCyan : CoreSteel;
    // The front leans back: 1.35 m deep at the floor, 0.8 at ly = 1, where a = 0.6 is skin and a =
    // 0.4 core. Consoles and trays continue between the frames, so they must come before the test
    // on `e` that returns `Air`.
    if (const float profile = std::clamp(1.35f - 0.55f * ly, 0.25f, 1.35f); ly < 1.75f && a < profile) { // consoles
        const bool skin = a >= profile - 0.28f;
        if (e < 1)
            return skin ? CoreSteel : Charcoal;
        if (skin && ly >= 1.25f && ly < 1.5f)
            return AccentStrip;
        return skin && ly >= 0.5f && ly < 1.25f && e >= 1.5f && e <= 5 ? ServerWall : Charcoal;
    }
    if (ly > H - 2 && f < 2.25f) { // trays in the upper corners
        if (e < 1)
            return CoreSteel;
        if (ly >= H - 1.5f && ly < H - 1.25f && (std::abs(e - 2.25f) < 0.38f || std::abs(e - 4.5f) < 0.38f))
            return TrimGold;
        return Frac(along / 0.75f) < 0.28f ? Obsidian : PanelDark;
    }
    if (e >= 1)
        return Air;
    if (a >= 0.75f) { // a frame every 6 m
        // The opening has braced upper corners: with H = 6 and ly = 4.5, a = 1 gives f = 2.5 and
        // is solid, a = 2 gives 3.5 and is open.
        if (ly <= H - 1 && f >= 3)
            return Air;
        return ly > H - 0.75f ? Charcoal : e >= 0.25f && e < 0.75f && d < 1.25f ? PanelLight : CoreSteel;
    }
    if (a >= 0.25f && a < 0.5f && e >= 0.72f && ly >= 2.25f && ly <= H - 2.25f)
        return LightPanel;
    return a >= 0.5f ? CoreSteel : Charcoal;
}

} // namespace

VoxelType Interior(const Spot& s, bool nearFeature)
{
    if (s.box.kind == BoxKind::Duct)
        return Air;
    // `nearFeature` clears rail, consoles, trays and frames alike; rooms ignore it.
    if (s.box.kind == BoxKind::Corridor)
        return nearFeature ? Air : CorridorInterior(s);
    return RoomInterior(s);
}

} // namespace Korvane::Facility::Shell
