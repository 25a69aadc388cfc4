/*
 * Fills `plannedCatwalks` from the rooms' shapes, sizes, types and doors. `PlanLayoutBoxes`
 * empties the list and sends suitable rooms to `PlanRoom`, which chooses between galleries around
 * the walls and `DoorConnections` between raised doors. Galleries take their heights from
 * `GalleryHeightsFor`; connections take theirs from the door sills and remember the heights used,
 * so what is tried first wins. In shaped rooms `FindInnerWallCoord` finds the real wall by
 * stepping through `SpaceSdf`. The order of rooms and doors therefore affects the result.
 */
#include "game/facility/FacilityStructures.h"
#include "game/facility/SpaceShape.h"

// Where walkways run. Nothing is thrown here: the same rooms and doors always get the same ones.
namespace Korvane::Facility {

using namespace FacilityBuilder;

namespace {

constexpr float DeckWidth = 3, FromWall = 1.65f; ///< of galleries; their middle's distance from the wall
constexpr int Buried = 2;                        ///< cells by which a deck runs on into what holds it

// Rounds down, so that a walk cut to this length never reaches past the gap it was measured for.
float DownToLattice(float x) { return std::floor(x / VoxelSize) * VoxelSize; }
Vec3 Inward(int side) { return -Outward(side); }

// `coordinate` goes on the axis that the wall faces, `lateral` on the one along the wall.
Vec3 At(int side, float coordinate, float lateral, float y)
{
    Vec3 place{0, y, 0};
    place[SideAxis(side)] = coordinate;
    place[LateralAxis(side)] = lateral;
    return place;
}

bool HasHeight(const std::vector<float>& heights, float y)
{
    // Heights of 10 and 11.9 count as the same, 10 and 12 as two.
    constexpr float Apart = 2;
    return std::ranges::any_of(heights, [&](float height) { return std::abs(height - y) < Apart; });
}

/// High doors decide where galleries run; without any, one runs above the doors on the floor.
std::vector<float> GalleryHeightsFor(const Room& room)
{
    constexpr float AboveFloor = 4, BelowCeiling = 5;
    const float floor = room.box.min.y, ceiling = room.box.max.y, height = ceiling - floor;
    std::vector<float> heights;
    // A sill counts when it lies more than 4 m above the floor and more than 5 m below the
    // ceiling. Of several within 2 m of each other the first in the list wins.
    for (const Door& door : room.doors)
        if (door.yMin > floor + AboveFloor && door.yMin < ceiling - BelowCeiling && !HasHeight(heights, door.yMin))
            heights.push_back(door.yMin);
    if (!heights.empty())
        return heights;
    if (height >= 22)
        return {std::min(ceiling - 6, floor + 14)};
    if (height < 16)
        return {};
    float lintel = floor + 8;
    for (const Door& door : room.doors)
        if (door.yMin <= floor + AboveFloor)
            lintel = std::max(lintel, door.yMax);
    // Reached only by rooms of 16 to 22 m. The deck goes 1.5 m above the highest low door, but
    // keeps 5.5 m to the ceiling and at least 10.5 m to the floor. At 16 m these two limits meet,
    // so they never contradict each other.
    return {std::max(std::min(ceiling - 5.5f, ToLattice(lintel + 1.5f)), floor + 10.5f)};
}

void PlanPerimeterGallery(FacilityLayout& layout, const Room& room, float deck)
{
    constexpr float Narrowest = 10;
    const Vec3 size = room.box.Size();
    if (std::min(size.x, size.z) >= Narrowest)
        for (const PlannedCatwalk& walk : FacilityStructures::GalleryRing(room.box, deck))
            layout.plannedCatwalks.push_back(walk);
}

void PlanOctagonPerimeterGallery(FacilityLayout& layout, const Room& room, float deck)
{
    constexpr float Smallest = 7.5f, Inset = 1.4f, Width = 2.5f, Shortest = 2, CornerGap = 1.625f;
    constexpr float Cut = 0.44f; ///< share of the shorter half that the bevels take; as the room's shape has it
    const Vec3 half = room.box.Size() / 2.0f, centre = room.box.Center();
    const float r = std::min(half.x, half.z);
    if (r < Smallest)
        return;
    // Half the length of a straight side after the bevel and the inset. 0.579899 equals Inset *
    // (√2 - 1), which walls and bevels moved in by 1.4 m take off at each end; a new `Inset` needs
    // a new number here.
    const auto corner = [&](float length) { return std::max(length - Cut * r - 0.579899f, 1.5f); };
    const float x = half.x - Inset, z = half.z - Inset, cx = corner(half.x), cz = corner(half.z);
    // In order around the room, starting with the side at +x. Side i therefore faces outward at i
    // * 45°, which `openWallSide` relies on. The second component is world z.
    const Vec2 corners[] = {{x, -cz}, {x, cz}, {cx, z}, {-cx, z}, {-x, cz}, {-x, -cz}, {-cx, -z}, {cx, -z}};
    for (int i = 0; i < 8; ++i) {
        const Vec2 from = corners[i], way = corners[(i + 1) % 8] - from;
        const float length = glm::length(way), angle = glm::radians(45.0f * static_cast<float>(i));
        // Also keeps the division by `length` below away from zero.
        if (length >= Shortest)
            layout.plannedCatwalks.push_back({.start = {centre.x + from.x, deck, centre.z + from.y},
                                              .dir = Vec3{way.x, 0, way.y} / length,
                                              .length = std::max(ToLattice(length), Shortest),
                                              .width = Width,
                                              .buriedStart = Buried,
                                              .buriedEnd = Buried,
                                              .openWallSide = {std::cos(angle), 0, std::sin(angle)},
                                              .cornerGapStart = CornerGap,
                                              .cornerGapEnd = CornerGap});
    }
}

/// Joins the doors that lie above a room's floor: by bridges where two face each other, by walkways around a corner, else by a
/// ledge along the wall. No two of them cross at nearly the same height.
class DoorConnections {
public:
    DoorConnections(FacilityLayout& layout, const Room& room) : layout(layout), room(room) {}

    // The order sets the priority: bridges, then corners, then ledges. A success stores its
    // height, and `Usable` then refuses anything within 2 m of it.
    void Plan()
    {
        // One side of each opposite pair, so that two facing doors are tried once and `a` is on
        // the side `TryBridge` expects.
        for (const int side : {0, 2})
            for (const Door& a : room.doors)
                for (const Door& b : room.doors)
                    if (a.side == side && b.side == Opposite(side))
                        TryBridge(a, b);
        // `Usable` is asked again for each `j`, so door i stops looking for partners once its
        // height is taken.
        for (size_t i = 0; i < room.doors.size(); ++i)
            for (size_t j = i + 1; j < room.doors.size() && Usable(room.doors[i].yMin); ++j)
                TryCorner(room.doors[i], room.doors[j]);
        // `OnWall` places the ledge by the box alone, which fits only where the box is the real
        // wall.
        if (room.box.shape == BoxShape::Box)
            for (const Door& door : room.doors)
                TryLedge(door);
    }

private:
    static constexpr float SameLevel = 1.25f, BridgeWidth = 4, BranchWidth = 3.5f;

    bool Usable(float y) const { return y > room.box.min.y + 2 && y < room.box.max.y - 2.5f && !HasHeight(heights, y); }

    float Wall(int side, float lateral, float y) const
    {
        // Probes 1 m above the deck, since a leaning or bevelled wall stands elsewhere at another
        // height.
        return ToLattice(FacilityStructures::FindInnerWallCoord(room.box, side, lateral, y + 1).coordinate);
    }

    // The start is always sunk into a wall. `buriedEnd` is 0 where the walk ends against another
    // deck instead.
    void Add(Vec3 start, Vec3 dir, float length, float width, int buriedEnd)
    {
        layout.plannedCatwalks.push_back(
            {.start = start, .dir = dir, .length = length, .width = width, .buriedStart = Buried, .buriedEnd = buriedEnd});
    }

    /// `a` lies on the wall towards +, `b` opposite.
    void TryBridge(const Door& a, const Door& b)
    {
        constexpr float LeastShared = 2, Shortest = 3;
        // The bridge takes the higher sill and the middle of the stretch both doors share: 0 to 4
        // and 2 to 6 share 2 to 4, so it runs at 3. Doors that do not overlap give a negative
        // stretch and fail the test below.
        const float y = std::max(a.yMin, b.yMin), from = std::max(a.latMin, b.latMin), to = std::min(a.latMax, b.latMax),
                    lateral = (from + to) / 2;
        if (std::abs(a.yMin - b.yMin) > SameLevel || !Usable(y) || to - from < LeastShared)
            return;
        const float start = Wall(b.side, lateral, y), length = Wall(a.side, lateral, y) - start;
        if (length < Shortest)
            return;
        // Starts at b's wall and heads out towards a's.
        Add(At(a.side, start, ToLattice(lateral), y), Outward(a.side), length, BridgeWidth, Buried);
        // Stored before the branches are tried; `TryBranch` does not ask `Usable`, so they can
        // still join at this height.
        heights.push_back(y);
        bool branched[4] = {};
        // One branch per side wall: a door that fails leaves its side free for the next one.
        for (const Door& door : room.doors)
            if (SideAxis(door.side) != SideAxis(a.side) && !branched[door.side])
                branched[door.side] = TryBranch(door, ToLattice(lateral), y);
    }

    /// From a door in a side wall to the bridge.
    bool TryBranch(const Door& door, float bridge, float y)
    {
        constexpr float Shortest = 1;
        if (std::abs(door.yMin - y) > SameLevel)
            return false;
        // `edge` is the bridge's rim on the door's side. With a wall at 20 on the + side and the
        // bridge at 5, the rim is at 7 and the branch 13 long.
        const float lateral = ToLattice(door.Middle()), wall = Wall(door.side, lateral, y),
                    edge = bridge + static_cast<float>(SideSign(door.side)) * BridgeWidth / 2,
                    length = DownToLattice(std::abs(wall - edge));
        if (length < Shortest)
            return false;
        Add(At(door.side, wall, lateral, y), Inward(door.side), length, BranchWidth, 0);
        return true;
    }

    void TryCorner(const Door& a, const Door& b)
    {
        constexpr float Shortest = 2, Half = BridgeWidth / 2;
        const float y = a.yMin;
        if (SideAxis(a.side) == SideAxis(b.side) || std::abs(b.yMin - y) > SameLevel || !Usable(y))
            return;
        const float atA = ToLattice(a.Middle()), atB = ToLattice(b.Middle()), wallA = Wall(a.side, atA, y),
                    wallB = Wall(b.side, atB, y), inA = -static_cast<float>(SideSign(a.side)),
                    inB = -static_cast<float>(SideSign(b.side));
        // a's walk passes the middle of door b by half a bridge width, and b's walk stops at the
        // near rim of a's. With both doors on + sides, wallA = 20 and atB = 4, the first ends at 2
        // and is 18 long. Its 2 m beyond the middle cover the other's half width of 1.75.
        const float first = ToLattice(std::abs(atB + Half * inA - wallA)),
                    second = DownToLattice(std::abs(atA - Half * inB - wallB));
        if (first < Shortest || second < Shortest)
            return;
        Add(At(a.side, wallA, atA, y), Inward(a.side), first, BridgeWidth, 0);
        Add(At(b.side, wallB, atB, y), Inward(b.side), second, BranchWidth, 0);
        heights.push_back(y);
    }

    void TryLedge(const Door& door)
    {
        constexpr float Shortest = 12, LeastDepth = 10;
        const int lateral = LateralAxis(door.side);
        const float length = ToLattice(room.box.Size()[lateral]);
        // Doors already joined fail `Usable` here, since their height is stored. For several doors
        // at one level the first gets the ledge, along its own wall only.
        if (!Usable(door.yMin) || length < Shortest || room.box.Size()[SideAxis(door.side)] < LeastDepth)
            return;
        Vec3 along{0};
        along[lateral] = 1;
        // Begins at the low corner of the wall and runs its full length.
        layout.plannedCatwalks.push_back({.start = OnWall(room.box, door.side, room.box.min[lateral], door.yMin, FromWall),
                                          .dir = along,
                                          .length = length,
                                          .width = DeckWidth,
                                          .buriedStart = Buried,
                                          .buriedEnd = Buried,
                                          .openWallSide = Outward(door.side)});
        heights.push_back(door.yMin);
    }

    FacilityLayout& layout;
    const Room& room;
    std::vector<float> heights; ///< where something runs already
};

/// Shapes without upright walls, and rooms that are dressed by others.
bool HasNoWalkways(const Room& room)
{
    using enum BoxShape;
    return room.machineHall || room.box.IsShapedAs({Dome, Diamond, DonutRing, DoubleDonut, Cylinder, Trapezoid, RingGallery});
}

void PlanRoom(FacilityLayout& layout, const Room& room)
{
    const Vec3 size = room.box.Size();
    const float wide = std::max(size.x, size.z), narrow = std::min(size.x, size.z);
    // `long_` admits lower rooms if they are large: a box of 36 by 20 m and 18 m high gets a
    // gallery as fuel store, cargo room or lab, but not as engine room.
    const bool box = room.box.shape == BoxShape::Box, long_ = size.y >= 16 && wide >= 34 && narrow >= 18;
    const auto galleries = [&](auto plan) {
        for (const float height : GalleryHeightsFor(room))
            plan(layout, room, height);
    };
    // Comes before the switch, so large octagons get their gallery whatever their type.
    if (room.box.shape == BoxShape::Octagon && size.y >= 22 && narrow >= 16)
        return galleries(PlanOctagonPerimeterGallery);
    switch (room.type) {
    case RoomType::FuelStorage:
    case RoomType::HvacShaft:
    case RoomType::EngineRoom:
        if (box && ((size.y >= 22 && narrow >= 22) || (room.type == RoomType::FuelStorage && long_)))
            galleries(PlanPerimeterGallery);
        else if (room.type == RoomType::HvacShaft || size.y >= 20)
            DoorConnections(layout, room).Plan();
        break;
    case RoomType::ContainmentLab:
    case RoomType::Lab:
    case RoomType::Cargo:
        if (box && ((size.y >= 22 && narrow >= 20) || long_))
            galleries(PlanPerimeterGallery);
        break;
    default: break;
    }
}

} // namespace

void FacilityStructures::PlanLayoutBoxes(FacilityLayout& layout)
{
    // Planning again replaces the old walkways instead of doubling them; entries added by others
    // are lost too.
    layout.plannedCatwalks.clear();
    for (const Room& room : layout.rooms)
        if (!HasNoWalkways(room))
            PlanRoom(layout, room);
}

std::vector<PlannedCatwalk> FacilityStructures::GalleryRing(const FacilityBox& room, float deckHeight)
{
    // `Inner` is 3.15 m, the distance from the wall to the inner rim of a deck. `CornerGap` is a
    // little wider, so it spans the deck that crosses there.
    constexpr float Inner = FromWall + DeckWidth / 2, Shortest = 4, CornerGap = 3.5f;
    const HallAxes axes(room);
    Vec3 centre = room.Center();
    centre.y = deckHeight;
    const PlannedCatwalk deck{.width = DeckWidth, .buriedStart = Buried, .buriedEnd = Buried};
    std::vector<PlannedCatwalk> ring;
    for (const float side : {-1.0f, 1.0f}) {
        // The reference holds only until the next `emplace_back`, so each pass takes a new one.
        PlannedCatwalk& walk = ring.emplace_back(deck);
        walk.start = centre - axes.along * axes.half + axes.across * (side * (axes.lat - FromWall));
        walk.dir = axes.along;
        walk.length = ToLattice(2 * axes.half);
        walk.openWallSide = axes.across * side;
        walk.cornerGapStart = walk.cornerGapEnd = CornerGap;
    }
    // The end decks fill the space between the inner rims of the long ones: 13.7 m in a hall 20 m
    // wide. Where less than 4 m is left, both are dropped and the ring is just two long walks.
    const float between = ToLattice(2 * (axes.lat - Inner));
    for (const float side : {-1.0f, 1.0f}) {
        if (between < Shortest)
            break;
        PlannedCatwalk& walk = ring.emplace_back(deck);
        walk.start = centre + axes.along * (side * (axes.half - FromWall)) - axes.across * (axes.lat - Inner);
        walk.dir = axes.across;
        walk.length = between;
        walk.openWallSide = axes.along * side;
    }
    return ring;
}

FacilityStructures::WallPoint FacilityStructures::FindInnerWallCoord(const FacilityBox& box, int side, float lateral, float y)
{
    constexpr float Step = 0.25f;
    const int axis = SideAxis(side);
    const auto sign = static_cast<float>(SideSign(side));
    const Vec3 face = OnWall(box, side, lateral, y);
    if (box.shape == BoxShape::Box)
        return {face[axis], Outward(side)};
    Vec3 p = face;
    // Steps from the middle of the room outwards, up to one step past the box face. The start must
    // be in open air at this height and lateral, or the first sample already counts as the wall.
    for (p[axis] = box.Center()[axis]; sign * (p[axis] - face[axis]) <= Step; p[axis] += sign * Step)
        if (SpaceSdf(p, box) >= 0) {
            // Halfway between the last open sample and the first solid one, so at most 0.125 m
            // off: a wall at 7.1 m from the middle is found at 7.125.
            p[axis] -= sign * Step / 2;
            return {p[axis], SpaceNormal(box, p)};
        }
    // No wall met on the way, so the box face serves.
    return {face[axis], Outward(side)};
}

} // namespace Korvane::Facility
