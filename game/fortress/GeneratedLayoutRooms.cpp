/*
 * Makes the rooms of a generated level one at a time and joins them with passages. AddRoom spreads
 * a room over one or more grid cells, draws its shape, look and size, then records it in the plan
 * and the grid. Connect asks Penetration whether both rooms have air behind the doorway before
 * Join writes the link and its two doors, so a refused passage leaves the plan untouched. Rooms
 * are referred to by index, and TakeBackLastRoom can undo only the newest one. The choices come
 * from a shared stream of dice, so an added or moved draw changes what follows.
 */
#include "game/facility/SpaceShape.h"
#include "game/fortress/GeneratedLayoutBuilder.h"

// Rooms and the passages between them.
namespace Korvane::Facility::GeneratedLayout {
namespace {

using FacilityBuilder::Opposite, FacilityBuilder::RoomType, FacilityBuilder::SideAxis, FacilityBuilder::SideSign;
using LevelPieces::Fit;

constexpr float RoomHeight = 12, DomeHeight = 12.5f, BigHeight = 17; ///< big: a wide room with a storey of air above

constexpr BoxShape SingleShapes[] = {BoxShape::Octagon,     BoxShape::Cylinder,  BoxShape::Dome,
                                     BoxShape::Diamond,     BoxShape::DonutRing, BoxShape::DoubleDonut,
                                     BoxShape::SlantedHull, BoxShape::HexTunnel, BoxShape::Box},
                   TallShapes[] = {BoxShape::Octagon, BoxShape::Cylinder, BoxShape::DonutRing, BoxShape::Box},
                   WideShapes[] = {BoxShape::Octagon, BoxShape::SlantedHull, BoxShape::HexTunnel, BoxShape::Box},
                   KeyShapes[] = {BoxShape::Octagon, BoxShape::Cylinder, BoxShape::Dome, BoxShape::Diamond};

std::span<const BoxShape> ShapesFor(GenRole role, Fit fit)
{
    // The role is asked before the fit, so a key room keeps its own list even when it grows tall.
    // That is how a tall dome can come about.
    if (role == GenRole::Key)
        return KeyShapes;
    if (fit == Fit::Single)
        return SingleShapes;
    return fit == Fit::Tall ? TallShapes : WideShapes;
}

// Shape gives these one half width for both directions, so that they stay circular.
bool IsRound(BoxShape shape)
{
    return shape == BoxShape::Dome || shape == BoxShape::DonutRing || shape == BoxShape::DoubleDonut ||
           shape == BoxShape::Cylinder;
}

struct Look {
    RoomType type;
    BoxStyle style;
};
constexpr Look TallLooks[] = {{RoomType::HvacShaft, BoxStyle::Engine}, {RoomType::HvacShaft, BoxStyle::Hvac}},
               WideLooks[] = {{RoomType::EngineRoom, BoxStyle::Engine}, {RoomType::FuelStorage, BoxStyle::Fuel}},
               Looks[] = {{RoomType::FuelStorage, BoxStyle::Fuel},
                          {RoomType::ContainmentLab, BoxStyle::Lab},
                          {RoomType::EngineRoom, BoxStyle::Engine}};

Look LookFor(GenRole role, Fit fit, SeededStream& dice)
{
    // Coin reaches only entries 0 and 1, so a third look added to either list would never come up.
    // A tall key room gets its look here too.
    if (fit != Fit::Single)
        return (fit == Fit::Tall ? TallLooks : WideLooks)[dice.Coin()];
    return role == GenRole::Key || role == GenRole::Secret ? Looks[1] : Looks[dice.Below(3)];
}

float Face(const FacilityBox& box, int side) { return (SideSign(side) > 0 ? box.max : box.min)[SideAxis(side)]; }

/// A box along `axis` from one end to the other, in either order.
FacilityBox Between(int axis, float end, float otherEnd, float lateral, float half, float bottom, float top)
{
    FacilityBox box{.axis = axis};
    box.min[axis] = std::min(end, otherEnd), box.max[axis] = std::max(end, otherEnd);
    // The axis has to be 0 or 2, for which 2 - axis is the other horizontal one; 1 would give
    // itself.
    box.min[2 - axis] = lateral - half, box.max[2 - axis] = lateral + half;
    box.min.y = bottom, box.max.y = top;
    return box;
}

} // namespace

// Both corners are included, so a room whose corners are equal yields one cell.
std::vector<Int3> Cells(const GenRoom& room)
{
    std::vector<Int3> cells;
    for (int z = room.cellMin.z; z <= room.cellMax.z; ++z)
        for (int y = room.cellMin.y; y <= room.cellMax.y; ++y)
            for (int x = room.cellMin.x; x <= room.cellMax.x; ++x)
                cells.push_back({x, y, z});
    return cells;
}

// Finds how far a passage must reach in from a room's wall to meet air. Nine probes spread over
// the doorway move inward in steps of 0.5, from 1.5 to 9, and the first depth at which all lie in
// air is returned with 0.5 to spare: if that is 3, the answer is 3.5. The result is empty if no
// step passes.
std::optional<float> Penetration(const FacilityBox& room, int side, float lateral, float floor, float half)
{
    constexpr float Deepest = 9, Open = -0.2f, WellOpen = -0.9f;
    const int axis = SideAxis(side);
    const auto open = [&](float depth) {
        for (const float across : {-0.6f, 0.0f, 0.6f})
            for (const float up : {1.5f, 4.25f, 7.0f}) {
                Vec3 probe;
                probe[axis] = Face(room, side) - static_cast<float>(SideSign(side)) * depth;
                probe[2 - axis] = lateral + across * half;
                probe.y = floor + up;
                // Distances are negative in air, so a probe fails when it is too near a wall. The
                // middle one needs 0.9 of clearance, the eight around it 0.2.
                if (SpaceSdf(probe, room) >= (across == 0 && up == 4.25f ? WellOpen : Open))
                    return false;
            }
        return true;
    };
    for (float depth = 1.5f; depth <= Deepest; depth += 0.5f)
        if (open(depth))
            return depth + 0.5f;
    return {};
}

// The half sizes are added around the lowest and highest cells, so a wide room is longer by the
// distance between its cells. The height counts from the lowest floor and must already include
// added storeys.
FacilityBox SpaceOver(const GenRoom& room, float halfX, float halfZ, float height, BoxStyle style, BoxShape shape)
{
    const Vec3 low = PlanGrid::Floor(room.cellMin), high = PlanGrid::Floor(room.cellMax);
    return {.min = low - Vec3{halfX, 0, halfZ},
            .max = {high.x + halfX, low.y + height, high.z + halfZ},
            .axis = 2,
            .style = static_cast<int>(style),
            .shape = shape};
}

int Builder::Add(GenRoom room)
{
    // The grid stores this index for each cell, so taking a room out of the middle of the list
    // would make later entries wrong.
    const int index = static_cast<int>(plan.rooms.size());
    for (const Int3 cell : Cells(room))
        grid.Take(cell, index);
    plan.rooms.push_back(std::move(room));
    return index;
}

int Builder::AddRoom(Int3 cell, GenRole role, float tallChance, float wideChance)
{
    GenRoom room{.role = role, .cellMin = cell, .cellMax = cell};
    const Fit fit = Spread(room, tallChance, wideChance);
    Shape(room, fit);

    const std::vector<Int3> cells = Cells(room);
    const auto openAbove = [&](Int3 c) { return c.y == PlanGrid::TopStorey || grid.Free(c + Int3{0, 1, 0}); };
    // With nothing above any of its cells, a wide room gets a ceiling at 17, and the cells above
    // are reserved so that no later room is put into that air. One occupied cell is enough to keep
    // the usual height.
    if (fit == Fit::Wide && std::ranges::all_of(cells, openAbove)) {
        room.box.max.y = room.box.min.y + BigHeight;
        for (const Int3 c : cells)
            grid.KeepEmpty(c + Int3{0, 1, 0});
    }
    return Add(std::move(room));
}

/// Draws a room's make and size, then takes what it can from a room piece.
void Builder::Shape(GenRoom& room, Fit fit)
{
    const std::span<const BoxShape> shapes = ShapesFor(room.role, fit);
    const auto anyShape = [&] { return shapes[dice.Below(static_cast<int>(shapes.size()))]; };
    BoxShape shape = anyShape();
    // One more draw makes repeats rarer, not impossible.
    if (shape == lastShape)
        shape = anyShape();
    auto [type, style] = LookFor(room.role, fit, dice);
    float halfX = 9 + static_cast<float>(dice.Below(4)), halfZ = 9 + static_cast<float>(dice.Below(4));

    if (room.role != GenRole::Key)
        room.piece = LevelPieces::Pick(fit, room.role != GenRole::Path, dice, usedPieces);
    if (room.piece >= 0) {
        const LevelPieces::Piece& piece = LevelPieces::All[room.piece];
        // A piece's shape counts only if it is on the list for this role and fit. Otherwise the
        // drawn shape stays, while the piece's style and size still apply.
        if (std::ranges::find(shapes, piece.shape) != shapes.end())
            shape = piece.shape;
        if (fit != Fit::Tall)
            type = piece.type;
        style = piece.style;
        // A piece 30 wide gives 15 and is held to 12. One 21 wide gives 10.5, which nearbyint
        // takes to the even 10 in the default rounding mode.
        halfX = std::clamp(std::nearbyint(piece.size.x / 2), 9.0f, 12.0f);
        halfZ = std::clamp(std::nearbyint(piece.size.z / 2), 9.0f, 12.0f);
    }
    // Comes after the piece, whose two sizes may differ; both halves become 11 or 12.
    if (IsRound(shape))
        halfX = halfZ = 11 + static_cast<float>(dice.Below(2));
    lastShape = shape;

    const float rise = PlanGrid::Storey * static_cast<float>(room.cellMax.y - room.cellMin.y);
    // A dome that is not tall is 12.5 high. A tall one is reckoned like the other shapes, as 12
    // plus a storey for each one added.
    const float height = shape == BoxShape::Dome && fit != Fit::Tall ? DomeHeight : RoomHeight + rise;
    room.type = type;
    room.box = SpaceOver(room, halfX, halfZ, height, style, shape);
}

/// Decides how many cells a room gets, from its first one.
Fit Builder::Spread(GenRoom& room, float tallChance, float wideChance)
{
    const float tall = dice.Fraction();
    const uint32_t drawn = dice.Draw(); // says how wide, and how often a tall room grows
    // The top bit of the draw grants a second try, so a room spans three storeys at most. A try
    // that finds no free cell changes nothing.
    if (tall < tallChance)
        for (uint32_t tries = 1 + (drawn >> 31); tries > 0; --tries)
            GrowByAStorey(room);
    if (IsBig(room))
        return Fit::Tall;
    if (SeededStream::FractionOf(drawn) < wideChance)
        for (int first = dice.Below(4), i = 0; i < 4; ++i) {
            const Int3 cell = room.cellMin, next = cell + Sideways[(first + i) % 4];
            // Sides are tried in turn from a random one. The strict comparison keeps a room from
            // widening into the outermost columns, and min and max keep cellMin the lower corner
            // whichever side is taken.
            if (std::abs(next.x) < PlanGrid::Columns && grid.Free(next)) {
                room.cellMin = glm::min(cell, next), room.cellMax = glm::max(cell, next);
                return Fit::Wide;
            }
        }
    return Fit::Single;
}

// The coin matters only when both neighbours are free. Just one cell is checked above and one
// below, so the room must still be a single column, which is why Spread calls this before
// widening.
void Builder::GrowByAStorey(GenRoom& room)
{
    const bool upFirst = dice.Coin();
    const Int3 above = room.cellMax + Int3{0, 1, 0}, below = room.cellMin - Int3{0, 1, 0};
    const bool up = grid.Free(above), down = grid.Free(below);
    if (up && (upFirst || !down))
        room.cellMax = above;
    else if (down)
        room.cellMin = below;
}

/// With its passages, which are the latest.
void Builder::TakeBackLastRoom()
{
    const int last = static_cast<int>(plan.rooms.size()) - 1;
    // Join gives both rooms a door with each link, so going back from the newest link, the other
    // room's last door is the one to drop. The loop stops at the first link that does not touch
    // the room.
    for (; !plan.links.empty() && (plan.links.back().a == last || plan.links.back().b == last); plan.links.pop_back())
        plan.rooms[plan.links.back().a == last ? plan.links.back().b : plan.links.back().a].doors.pop_back();
    for (const Int3 cell : Cells(plan.rooms[last]))
        grid.Release(cell);
    plan.rooms.pop_back();
}

/// A giant hall is entered and left in the middle of its sides.
bool Builder::GiantOpens(int room, Way way) const
{
    // Looks at the cell's place across the passage: in a hall with cells -1 to 1, only 0 opens.
    // Other rooms pass.
    const int across = 2 - SideAxis(way.side);
    const GenRoom& hall = plan.rooms[room];
    return room != plan.giant || way.cell[across] == (hall.cellMin[across] + hall.cellMax[across]) / 2;
}

/// Joins a room to one in the neighbouring cell, unless the shape of either leaves no air where the doorway would be.
bool Builder::Connect(int a, int b, Way way, bool secret)
{
    constexpr float PassageHalf = 5, PassageHeight = 9, DuctHalf = 4;
    const int back = Opposite(way.side), axis = SideAxis(way.side);
    // A way is a cell of a and the side toward b; seen from b it is the next cell and the opposite
    // side.
    if (!GiantOpens(a, way) || !GiantOpens(b, {way.Next(), back}))
        return false;

    const FacilityBox &from = plan.rooms[a].box, &to = plan.rooms[b].box;
    const Vec3 middle = PlanGrid::Floor(way.cell);
    const float lateral = middle[2 - axis], floor = middle.y;
    const float half = secret ? DuctHalf : PassageHalf;
    const auto depthA = Penetration(from, way.side, lateral, floor, half), depthB = Penetration(to, back, lateral, floor, half);
    if (!depthA || !depthB)
        return false;

    const float out = static_cast<float>(SideSign(way.side)), faceA = Face(from, way.side), faceB = Face(to, back);
    const Opening opening{lateral, half, secret ? floor + 1 : floor, floor + PassageHeight};
    // For a positive side with walls at 50 and 58 and depths 2 and 3, a passage runs from 48 to
    // 61, while a duct starts at 51.5.
    const float endA = secret ? faceA + out * 1.5f : faceA - out * *depthA; // a duct stays closed until its seal is broken
    GenLink& link = Join(a, b, way.side, opening, endA, faceB + out * *depthB);
    if (secret) {
        link.secret = true;
        link.corridor.kind = BoxKind::Duct, link.corridor.shape = BoxShape::Box;
        // Fills the stretch the duct leaves out, 48 to 52.1 in that example, and overlaps it by
        // 0.6. It is also half a unit larger than the duct all round. The seal lies at room a, so
        // the host has to be passed first.
        link.seal = Between(axis, faceA + out * 2.1f, faceA - out * *depthA, lateral, 4.5f, floor + 0.5f, floor + 9.5f);
        link.seal.kind = BoxKind::Shortcut;
    }
    return true;
}

// Records a passage without testing whether it fits. The door centre is halfway between the two
// walls, whatever the corridor's ends. A half width of 5 makes a door 10 wide. The returned
// reference holds only until another link is added.
GenLink& Builder::Join(int a, int b, int side, const Opening& o, float endA, float endB)
{
    const int axis = SideAxis(side), back = Opposite(side);
    GenRoom &from = plan.rooms[a], &to = plan.rooms[b];
    GenLink link{.a = a, .b = b, .corridor = Between(axis, endA, endB, o.lateral, o.half, o.bottom, o.top)};
    link.corridor.kind = BoxKind::Corridor, link.corridor.shape = BoxShape::HexTunnel;
    link.doorCenter[axis] = (Face(from.box, side) + Face(to.box, back)) / 2;
    link.doorCenter[2 - axis] = o.lateral;
    link.doorCenter.y = (o.bottom + o.top) / 2;
    link.doorWidth = 2 * o.half, link.doorHeight = o.top - o.bottom;
    from.doors.push_back({side, o.lateral - o.half, o.lateral + o.half, o.bottom, o.top});
    to.doors.push_back({back, o.lateral - o.half, o.lateral + o.half, o.bottom, o.top});
    return plan.links.emplace_back(link);
}

} // namespace Korvane::Facility::GeneratedLayout
