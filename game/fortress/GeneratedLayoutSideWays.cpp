/*
 * Adds what branches off the main way of a generated level. PlaceKeys cuts the way into three
 * segments, locks the end of each and hangs a key room beside it. The segment number then guards
 * the rest: Neighbour offers new passages only within one segment, and AddBridge locks the passage
 * that leads into a later one. So PlaceKeys has to run before loops, bridges and the bulkhead, and
 * Measure after the last room and passage. Most steps gather possible spots in a list and try them
 * in random order.
 */
#include "game/fortress/GeneratedLayoutBuilder.h"

#include <stdexcept>

// What lies around the main way: locks and their keycards, hidden rooms, and more than one way to go.
namespace Korvane::Facility::GeneratedLayout {
namespace {

// Key and secret rooms are left out, so that no loop opens another way into them.
bool Loopable(const GenRoom& room) { return room.role == GenRole::Path || room.role == GenRole::Cache; }

} // namespace

// Takes a place on the path, not a room number. Only a link stored in path order, from that room
// to the next, is found.
GenLink& Builder::PathLink(int from)
{
    const auto joins = [&](const GenLink& link) { return link.a == plan.path[from] && link.b == plan.path[from + 1]; };
    const auto link = std::ranges::find_if(plan.links, joins);
    if (link == plan.links.end())
        throw std::logic_error("The main way has a gap");
    return *link;
}

std::span<const int> Builder::PathRooms() const { return std::span(plan.path).subspan(1, plan.path.size() - 2); }

/// Locks the main way three times and hides each keycard before its lock.
bool Builder::PlaceKeys()
{
    const int length = static_cast<int>(plan.path.size()), last = length - 2;
    // With 14 rooms, last is 12: blue is drawn between 3 and 6, and red between the larger of blue
    // + 2 and 7, and 11. That keeps rooms between the locks and at least one after red.
    const int blue = dice.Range(last / 4, last / 2);
    const int red = dice.Range(std::max(blue + 2, last / 2 + 1), length - 3);

    std::array<std::vector<int>, 3> segments;
    for (int i = 1; i <= last; ++i) {
        // Counts the locks passed before a room. With blue 4 and red 8, rooms 1 to 4 are in
        // segment 0, 5 to 8 in 1, and 9 to 12 in 2.
        const int segment = (i > blue) + (i > red);
        plan.rooms[plan.path[i]].segment = segment;
        segments[segment].push_back(plan.path[i]);
    }
    int colour = 0;
    for (const int lock : {blue, red, last})
        PathLink(lock).lockColour = colour++;
    for (colour = 0; colour < 3; ++colour) {
        // The card hangs off the segment that its own lock closes, so it can be reached with the
        // earlier cards. On failure the locks and keys placed so far stay in the plan.
        const int room = AddSideRoom(segments[colour], GenRole::Key, 0.3f);
        if (room < 0)
            return false;
        plan.rooms[room].key = colour;
    }
    return true;
}

/// Hangs a room off one of its hosts, or none where no free cell lets a passage in.
int Builder::AddSideRoom(std::span<const int> hosts, GenRole role, float tallChance, bool secret)
{
    struct Option {
        int host;
        Way way;
    };
    std::vector<Option> options;
    for (const int host : hosts)
        for (const Int3 cell : Cells(plan.rooms[host]))
            for (const int side : {East, West, North, South})
                if (const Way way{cell, side}; grid.Free(way.Next()))
                    options.push_back({host, way});

    while (!options.empty()) {
        // The loop ends only because TakeAny removes what it returns.
        const auto [host, way] = TakeAny(options);
        // The room has to exist before Connect can test its shape. A refusal frees its cells
        // again, so the remaining options still hold. The wide chance of 0 also means that no
        // cells above get reserved, which taking back would not undo.
        const int room = AddRoom(way.Next(), role, tallChance, 0);
        plan.rooms[room].segment = plan.rooms[host].segment;
        if (Connect(host, room, way, secret))
            return room;
        TakeBackLastRoom();
    }
    return PlanGrid::Nobody;
}

/// Rooms that join two parts of the main way which wind past each other.
void Builder::Bridges()
{
    constexpr int Most = 5;
    if (idea == LevelIdea::Loops)
        for (int i = 0; i < Most && AddBridge(); ++i) {}
}

bool Builder::AddBridge()
{
    struct Site {
        Int3 cell;
        int sideA, sideB; ///< toward the two hosts, that with fewer locks before it first
    };
    // Yields a negative number for an empty cell, the giant hall or a room off the main way.
    const auto host = [&](Int3 cell) {
        const int room = grid.RoomAt(cell);
        return room >= 0 && room != plan.giant && plan.rooms[room].role == GenRole::Path ? room : PlanGrid::Nobody;
    };
    std::vector<Site> sites;
    const auto addSites = [&](Int3 cell) {
        for (int one = 0; one < 4; ++one)
            for (int other = one + 1; other < 4; ++other) {
                const int a = host(cell + Sideways[one]), b = host(cell + Sideways[other]);
                if (a < 0 || b < 0 || a == b)
                    continue;
                const bool inOrder = plan.rooms[a].segment <= plan.rooms[b].segment;
                sites.push_back({cell, inOrder ? one : other, inOrder ? other : one});
            }
    };
    // Not a room of the plan, only a range for Cells to walk.
    const GenRoom everywhere{.cellMin = {-PlanGrid::Columns, 0, 1},
                             .cellMax = {PlanGrid::Columns, PlanGrid::TopStorey, PlanGrid::Rows}};
    for (const Int3 cell : Cells(everywhere))
        if (grid.Free(cell))
            addSites(cell);

    while (!sites.empty()) {
        const auto [cell, sideA, sideB] = TakeAny(sites);
        const int a = host(cell + Sideways[sideA]), b = host(cell + Sideways[sideB]);
        const int segmentA = plan.rooms[a].segment, segmentB = plan.rooms[b].segment;
        const int bridge = AddRoom(cell, GenRole::Cache, 0, 0);
        plan.rooms[bridge].segment = segmentA;
        // Both passages must fit; if the second fails, TakeBackLastRoom drops the first as well.
        // The same number serves as an index into Sideways and as a side, so the two orders must
        // agree.
        if (Connect(a, bridge, {cell + Sideways[sideA], FacilityBuilder::Opposite(sideA)}) && Connect(bridge, b, {cell, sideB})) {
            const size_t links = plan.links.size();
            plan.links[links - 2].loop = plan.links[links - 1].loop = true;
            // The bridge belongs to the earlier segment, so its far door takes the colour of the
            // lock before the later one. From segment 0 to 2 that is colour 1, whose card lies in
            // segment 1.
            if (segmentB > segmentA)
                plan.links[links - 1].lockColour = segmentB - 1;
            return true;
        }
        TakeBackLastRoom();
    }
    return false;
}

void Builder::PlaceExtras()
{
    const std::vector<int> pathRooms(PathRooms().begin(), PathRooms().end());
    // Listed before any secret is added, so no hidden room hangs off another.
    std::vector<int> secretHosts = pathRooms;
    for (int i = 0; i < static_cast<int>(plan.rooms.size()); ++i)
        if (plan.rooms[i].role == GenRole::Key)
            secretHosts.push_back(i);
    // Three to five hidden rooms are tried, then two or three caches. Results are not checked, so
    // a crowded grid yields fewer.
    for (int left = 3 + dice.Below(3); left > 0; --left)
        AddSideRoom(secretHosts, GenRole::Secret, 0, true);
    for (int left = 2 + dice.Below(2); left > 0; --left)
        AddSideRoom(pathRooms, GenRole::Cache, 0.25f);
}

/// The room beyond a way, if a passage to it would pass no lock.
int Builder::Neighbour(int room, Way way) const
{
    const int other = grid.RoomAt(way.Next());
    // A large room fills several cells, so the next cell may belong to the same room.
    const bool joinable = other >= 0 && other != room && Loopable(plan.rooms[room]) && Loopable(plan.rooms[other]) &&
                          plan.rooms[other].segment == plan.rooms[room].segment;
    return joinable ? other : PlanGrid::Nobody;
}

/// Whether a passage leads that way already.
bool Builder::Joined(Way way) const
{
    const int axis = FacilityBuilder::SideAxis(way.side);
    // The point is raised by 2 to lie above the bottom of a corridor or a duct, 0 and 1 over the
    // floor, and below their top at 9.
    const Vec3 border = (PlanGrid::Floor(way.cell) + PlanGrid::Floor(way.Next())) / 2.0f + Vec3{0, 2, 0};
    return std::ranges::any_of(plan.links, [&](const GenLink& link) {
        const FacilityBox& box = link.corridor;
        return box.axis == axis && std::abs(box.Center()[2 - axis] - border[2 - axis]) < 1 && box.min[axis] < border[axis] &&
               box.max[axis] > border[axis] && box.min.y < border.y && box.max.y > border.y;
    });
}

void Builder::AddLoops()
{
    // Only two of the four sides are looked at, so a border between two cells is listed once and
    // not from both rooms.
    std::vector<Gap> gaps; // by column, storey and row
    for (int x = -PlanGrid::Columns; x <= PlanGrid::Columns; ++x)
        for (int y = 0; y <= PlanGrid::TopStorey; ++y)
            for (int z = 1; z <= PlanGrid::Rows; ++z)
                for (const int side : {East, North}) {
                    const Way way{{x, y, z}, side};
                    const int a = grid.RoomAt(way.cell), b = a < 0 ? a : Neighbour(a, way);
                    if (b >= 0)
                        gaps.push_back({a, b, way});
                }

    int left = idea == LevelIdea::Loops ? 6 + dice.Below(4) : 2 + dice.Below(3);
    for (bool first = true; left > 0 && !gaps.empty();) {
        const auto [a, b, way] = TakeAny(gaps);
        // A refused gap does not lower the number still wanted, which starts at 6 to 9 for Loops
        // and 2 to 4 otherwise.
        if (Joined(way) || !Connect(a, b, way))
            continue;
        plan.links.back().loop = true;
        plan.links.back().grate = first;
        first = false;
        --left;
    }
}

/// No large room on the main way shall be a dead end but for its locks.
void Builder::SecondWays()
{
    const auto ways = [&](int room) {
        return std::ranges::count_if(plan.links,
                                     [&](const GenLink& link) { return !link.secret && (link.a == room || link.b == room); });
    };
    for (int i = 0; i < static_cast<int>(plan.rooms.size()); ++i) {
        const GenRoom& room = plan.rooms[i];
        // Two passages are just the way in and the way on, so a room is passed over only from the
        // third. Secret ducts do not count.
        if (room.role != GenRole::Path || i == plan.giant || !(IsBig(room) || idea == LevelIdea::Loops) || ways(i) > 2)
            continue;
        std::vector<Gap> gaps;
        for (const Int3 cell : Cells(room))
            for (const int side : {East, West, North, South}) {
                const Way way{cell, side};
                const int other = Neighbour(i, way);
                if (other >= 0 && other != plan.giant && !Joined(way))
                    gaps.push_back({i, other, way});
            }
        for (bool joined = false; !joined && !gaps.empty();) {
            const auto [a, b, way] = TakeAny(gaps);
            const bool ahead = FacilityBuilder::SideSign(way.side) > 0;
            // Turned round where needed, so that the stored link runs toward the positive side.
            joined = ahead ? Connect(a, b, way) : Connect(b, a, {way.Next(), FacilityBuilder::Opposite(way.side)});
            if (joined)
                plan.links.back().loop = true;
        }
    }
}

void Builder::PlaceBulkhead()
{
    std::vector<int> open;
    // Leaves out the first passage and the last, which PlaceKeys locks. The list holds places on
    // the path, as PathLink expects.
    for (int i = 1; i < static_cast<int>(plan.path.size()) - 2; ++i)
        if (PathLink(i).lockColour < 0)
            open.push_back(i);
    if (!open.empty())
        PathLink(TakeAny(open)).bulkhead = true;
}

void Builder::Measure()
{
    constexpr Vec3 AroundCpu{0, 3, 0}; // for its pit and skylights
    // A throwaway layout, filled only so that its Measure can work out the origin and size.
    FacilityBuilder::FacilityLayout shell;
    for (const GenRoom& room : plan.rooms)
        shell.boxes.push_back(room.box);
    for (const GenLink& link : plan.links)
        shell.boxes.push_back(link.corridor);
    const FacilityBox& cpu = plan.rooms[plan.cpu].box;
    shell.boxes.push_back({.min = cpu.min - AroundCpu, .max = cpu.max + AroundCpu});
    shell.Measure();
    plan.origin = shell.origin, plan.dims = shell.dims;
}

} // namespace Korvane::Facility::GeneratedLayout
