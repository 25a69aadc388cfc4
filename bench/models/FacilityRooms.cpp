/*
 * Describes the level as functions of a point: Distance gives the signed distance to a space's
 * air, and the other methods name the voxel there. The sign tells a caller which to ask: from 0 up
 * it is the depth to hand to Shell, below 0 Inside decides. Both pass on to a method for the kind
 * of space, which is a list of tests where the first hit wins, so the order of the lines is part
 * of the pattern. Nothing here keeps state, so many jobs may call it at once.
 */
#include "bench/models/FacilityRooms.h"

using namespace Engine;
using Korvane::Voxels::VoxelType;
using enum VoxelType;

namespace {

// Wraps negative values into 0 up to period too, where fmod would keep the sign: Within(-1, 4) is
// 3. Band rests on this for shifted values such as height - 2.
float Within(float value, float period) { return value - std::floor(value / period) * period; }
bool Band(float value, float period, float width) { return Within(value, period) < width; }
VoxelType Stripes(float along, float period) { return Band(along, period, period / 2) ? HazardYellow : HazardBlack; }

/// A place in a round hall.
struct Polar {
    float radius, degrees, arc;
    explicit Polar(Vec3 from) : radius(std::hypot(from.x, from.z)), degrees(glm::degrees(std::atan2(from.z, from.x)) + 180)
    {
        arc = glm::radians(degrees) * radius;
    }
    // The lower limit of 1 m avoids a division by zero on the axis; 1.5 m at a radius of 44 is
    // 1.95 degrees.
    float Width(float metres) const { return glm::degrees(metres / std::max(radius, 1.0f)); } ///< in degrees
    // Adding half the width centres the ribs on 7.5, 22.5, 37.5 degrees and so on, which keeps
    // them off the four main axes.
    bool AtRib() const { return Band(degrees + 7.5f + Width(1.5f) / 2, 15, Width(1.5f)); }
};

} // namespace

// Inside a box the value is minus the way to the nearest face. Round spaces take the smaller half
// size as their radius, so their air may stand back from the longer sides.
float FacilitySpace::Distance(Vec3 place) const
{
    const Vec3 from = glm::abs(place - Centre()), half = Size() * 0.5f, out = from - half;
    const float box = glm::length(glm::max(out, Vec3{0})) + std::min(std::max({out.x, out.y, out.z}), 0.0f);
    if (kind == Hall || shape == Cylinder)
        return std::max(std::hypot(from.x, from.z) - std::min(half.x, half.z), out.y);
    // The cut takes 0.44 of the smaller half size off both sides of a corner, 4.4 m for a half
    // size of 10; 0.7071 turns the sum of x and z into metres square to the cut.
    return shape == Octagon ? std::max(box, (out.x + out.z + 0.44f * std::min(half.x, half.z)) * 0.7071f) : box;
}

VoxelType FacilitySpace::Shell(Vec3 place, float depth) const
{
    // Only the first half metre carries a pattern; then comes steel up to 1 m, and concrete.
    if (depth > 0.5f)
        return depth < 1 ? CoreSteel : Concrete;
    if (kind == Hall)
        return HallShell(place);
    // The largest value names the nearest face, also in the cut corners of a room, where the place
    // lies within the box and the values are negative.
    const Vec3 out = glm::max(min - place, place - max);
    const Face face = out.y >= out.x && out.y >= out.z ? (place.y < Centre().y ? Floor : Ceiling)
                      : out.x >= out.z                 ? WallX
                                                       : WallZ;
    return kind == Corridor ? CorridorShell(place, depth, face) : RoomShell(place, depth, face);
}

VoxelType FacilitySpace::RoomShell(Vec3 place, float depth, Face face) const
{
    const Vec3 in = place - min, size = Size();
    const bool skin = depth < 0.25f;
    if (face == Floor) {
        if (std::min({in.x, size.x - in.x, in.z, size.z - in.z}) < 1)
            return Stripes(place.x + place.z, 1);
        const bool x = Band(place.x, 4, 0.25f), z = Band(place.z, 4, 0.25f);
        return x && z && skin ? TrimCyan : x || z ? Charcoal : CoreSteel;
    }
    if (face == Ceiling) {
        const float x = Within(in.x, 8), z = Within(in.z, 8);
        if (skin && x > 3 && x < 5 && (Band(z - 3.25f, 8, 0.5f) || Band(z - 4.25f, 8, 0.5f)))
            return LightPanel;
        return std::min(x, z) < 1.1f ? Charcoal : PanelDark;
    }
    const float along = face == WallX ? in.z : in.x, bay = Within(along, 8);
    if (in.y < 1.25f)
        return skin && in.y >= 1 && bay >= 3.25f && bay < 4.75f ? TrimCyan : Charcoal;
    // Comes before the racks, whose heights of 2.25 to 5.5 m would cover this row at 5 m. Bays
    // take the two lights in turn.
    if (skin && bay >= 3 && bay < 5 && Band(in.y - 5, 8, 0.25f))
        return Band(along, 16, 8) ? CoreGlow : LightPanel;
    if (look == 0 && bay > 1.75f && bay < 6.25f && in.y >= 2.25f && in.y <= 5.5f)
        return ServerWall;
    if (skin && bay >= 2.5f && bay < 5.5f && in.y >= 2.25f && in.y < 2.75f)
        return Conduit;
    if (Band(along, 8, 0.75f))
        return CoreSteel;
    return Band(along, 4, 0.25f) || Band(in.y, 4, 0.25f) ? Obsidian : look == 0 ? PanelLight : Graphite;
}

VoxelType FacilitySpace::CorridorShell(Vec3 place, float depth, Face face) const
{
    const Vec3 in = place - min, size = Size();
    const float along = in[axis], aside = std::abs(in[2 - axis] - size[2 - axis] / 2), bay = Within(along, 6);
    const bool skin = depth < 0.25f;
    if (face == Floor) {
        if (aside < 0.75f || aside >= 3.5f)
            return Band(along, 6, 0.25f) ? Obsidian : Charcoal;
        if (aside < 3.25f)
            return Band(along, 0.5f, 0.25f) ? FloorPlate : Obsidian;
        return skin && Band(along, 3, 0.25f) ? GlowingOre : CoreSteel;
    }
    if (face == Ceiling) {
        if (bay < 1.25f || bay > 5.75f)
            return Charcoal;
        if (skin && aside < 0.85f && std::abs(bay - 3.5f) < 0.85f)
            return LightPanel;
        return aside >= 2.5f && aside < 3 ? Stripes(in.x + in.z, 0.9f) : std::abs(aside - 1.75f) < 0.4f ? PanelLight : Charcoal;
    }
    if (in.y < 1.75f || in.y > size.y - 2.25f)
        return Charcoal;
    if (in.y < 2.25f)
        return !skin ? PanelDark : in.y < 2 ? PanelLight : Conduit;
    // The way inward from the edge of a wall panel, below 0 outside it; the line below turns it
    // into nested borders. At bay 2 and 4 m up it is 0.5, which gives PanelLight.
    const float fromFrame = std::min({bay - 1.5f, 5.25f - bay, in.y - 2.25f, size.y - 2.25f - in.y});
    return fromFrame < 0 ? PanelDark : fromFrame < 0.3f ? Obsidian : fromFrame < 0.6f ? PanelLight : CoreSteel;
}

VoxelType FacilitySpace::HallShell(Vec3 place) const
{
    const Polar at(place - Centre());
    const float height = place.y - min.y, radius = Size().x / 2;
    // 0.2618 is 15 degrees in radians, so these lines run out from the centre 15 degrees apart and
    // stay 0.25 m wide.
    if (height < 0)
        return Band(at.radius, 8, 0.25f) ? CoreSteel : Band(at.arc, at.radius * 0.2618f, 0.25f) ? Charcoal : FloorPlate;
    if (height >= Size().y) {
        const bool lit = at.radius >= 0.7f * radius && at.radius < 0.7f * radius + 0.25f && Band(at.arc, 3, 0.25f);
        return lit ? HallLight : Band(at.radius, 8, 0.5f) ? Charcoal : PanelDark;
    }
    if (at.AtRib())
        return CoreSteel;
    if (Band(height - 2, 4, 0.25f) && Band(at.arc, 2, 0.25f))
        return HallLight;
    return Band(height, 4, 0.25f) ? Charcoal : Band(height, 8, 4) ? Graphite : PanelDark;
}

VoxelType FacilitySpace::Inside(Vec3 place) const
{
    return kind == Hall ? InHall(place) : kind == Corridor ? InCorridor(place) : Air;
}

/// Frames every six metres, racks along the walls, pipes under the ceiling.
VoxelType FacilitySpace::InCorridor(Vec3 place) const
{
    const Vec3 in = place - min, size = Size();
    const float along = in[axis], bay = Within(along, 6), height = size.y;
    const float fromWall = size[2 - axis] / 2 - std::abs(in[2 - axis] - size[2 - axis] / 2);
    if (along < 1.5f || along > size[axis] - 1.5f)
        return Air;
    // The racks lean back: 1.35 m deep at the floor, 0.8 m at a height of 1 m.
    if (in.y < 1.75f && fromWall < std::clamp(1.35f - 0.55f * in.y, 0.25f, 1.35f)) {
        if (bay < 1)
            return CoreSteel;
        return in.y >= 1.25f && in.y < 1.5f ? AccentStrip : in.y >= 0.5f && bay >= 1.5f && bay <= 5 ? ServerWall : Charcoal;
    }
    if (in.y > height - 2 && height - in.y + fromWall < 2.25f)
        return bay < 1 ? CoreSteel : Band(along, 0.75f, 0.2f) ? Obsidian : PanelDark;
    // Only the first metre of a bay holds a frame: 0.75 m along the walls, 1 m under the ceiling,
    // and a slanted brace in the corner.
    if (bay >= 1 || (fromWall >= 0.75f && in.y <= height - 1 && height - in.y + fromWall >= 3))
        return Air;
    return fromWall >= 0.25f && fromWall < 0.5f && bay >= 0.72f && in.y >= 2.25f && in.y <= height - 2.25f ? LightPanel
                                                                                                           : CoreSteel;
}

/// Ribs, a gallery round the wall and one round the tower in the middle, and rings of racks between them.
VoxelType FacilitySpace::InHall(Vec3 place) const
{
    // Equal to Storey in Facility.cpp, which puts the gallery level with the floors of the second
    // storey; change both together.
    constexpr float Deck = 14;
    const Polar at(place - Centre());
    const float height = place.y - min.y, radius = Size().x / 2, racks = 0.42f * radius, tower = 0.6f * racks;
    if (at.radius > radius - 0.75f && at.AtRib())
        return CoreSteel;
    if (at.radius > radius - 5) {
        if (height >= Deck - 0.5f && height < Deck)
            return height >= Deck - 0.25f ? FloorPlate : PanelDark;
        if (at.radius < radius - 4.75f && height >= Deck && height < Deck + 0.5f)
            return height >= Deck + 0.25f && Band(at.arc, 3, 0.25f) ? HallLight : CoreSteel;
        // Braces under the gallery reach 3 m down at the wall and taper to nothing at its inner
        // edge.
        if (at.AtRib() && height < Deck - 0.5f && height > Deck - 0.5f - 0.6f * (at.radius - radius + 5))
            return CoreSteel;
    }
    if (at.radius > racks + 1 && height < Size().y - 5)
        return Air;
    if (height >= Deck - 0.5f && height < Deck && at.radius >= tower - 0.75f && at.radius < tower + 2)
        return height >= Deck - 0.25f ? FloorPlate : CoreSteel;
    if (at.radius > racks)
        return Air;
    if (at.radius < tower) {
        if (at.radius < tower - 0.5f || Band(height, 4, 0.5f))
            return Charcoal;
        if (Band(at.degrees, 30, at.Width(1)))
            return CoreSteel;
        return Band(height - 2, 4, 0.75f) && Band(at.arc, 1.5f, 0.75f) ? HallLight : MonolithSteel;
    }
    // Rings count inward, 3.5 m each, and deep starts 1 m inside a ring's outer edge. In a hall of
    // radius 44 the racks begin at 18.48, so a radius of 16 gives ring 0 and a deep of 1.48,
    // within a rack.
    const int ring = static_cast<int>((racks - at.radius) / 3.5f);
    const float inner = racks - 3.5f * static_cast<float>(ring + 1),
                deep = racks - at.radius - 3.5f * static_cast<float>(ring) - 1;
    // Measured at the rack's middle radius for the whole ring, so that the gaps point straight at
    // the centre.
    const float along = glm::radians(at.degrees) * (inner + 1.25f), top = 2.5f + 0.75f * static_cast<float>(ring);
    const bool aisle = Band(at.degrees + at.Width(3) / 2, 90, at.Width(3));
    // The first test leaves a way round the tower: at a hall radius of 44, ring 0 has 14.98
    // against 14.49 and stands, while ring 1 has 11.48 and does not.
    if (inner < tower + 3.4f || aisle || deep < 0.5f || deep >= 2 || height >= top || !Band(along, 4, 3.25f))
        return Air;
    const bool frame = height < 0.25f || height > top - 0.25f || Band(along, 4, 0.25f) || Band(along - 3, 4, 0.25f);
    return frame ? Charcoal : deep < 0.75f || deep >= 1.75f ? ServerWall : PanelDark;
}

VoxelType FacilitySpace::Prop(int kind, Int3 cell, Int3 size)
{
    const Vec3 half = Vec3(size) * 0.5f, from = Vec3(cell) + 0.5f - half, away = glm::abs(from);
    // Counts the axes on which the cell lies in the outermost layer: 1 is a face, 2 an edge of the
    // box, 3 a corner.
    const int edges = (away.x > half.x - 1) + (away.z > half.z - 1) + (away.y > half.y - 1);
    if (kind == 0) { // a tank between rings
        const float radius = std::hypot(from.x, from.z) / std::min(half.x, half.z),
                    height = static_cast<float>(cell.y) / static_cast<float>(size.y);
        if (height < 0.17f || height > 0.8f)
            return radius > 0.97f ? Air : height > 0.14f && height < 0.83f ? SlitWhite : CoreSteel;
        return radius < 0.7f ? FuelMistGreen : radius < 0.85f && Band(height, 0.23f, 0.06f) ? Obsidian : Air;
    }
    if (kind == 1) // a frame with ribs
        return edges >= 2 ? CoreSteel : cell.x % 4 < 2 ? PanelLight : edges ? Air : PanelDark;
    if (cell.y < 2) // a console
        return Charcoal;
    return edges >= 2 ? CoreSteel : from.z > 0 ? (cell.x % 3 && cell.y % 3 ? TrimGold : Obsidian) : from.y < 0 ? PanelLight : Air;
}
