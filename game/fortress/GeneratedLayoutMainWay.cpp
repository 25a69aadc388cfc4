#include "game/fortress/GeneratedLayoutBuilder.h"
#include "game/halls/CathedralBuilder.h"

// The way from the entrance to the CPU chamber, room by room.
namespace Korvane::Facility::GeneratedLayout {
namespace {

using FacilityBuilder::RoomType;

constexpr int CpuStorey = 1;

} // namespace

std::optional<Setback> Builder::WalkMainWay()
{
    int here = Add({.role = GenRole::Entrance, .type = RoomType::Entrance});
    plan.rooms[here].box = SpaceOver(plan.rooms[here], 8, 8, 10, BoxStyle::Entrance, BoxShape::HexTunnel);
    plan.path = {here};

    const int more = dice.Below(4), shortest = 10 + more, longest = 18 + more; // rooms
    const int engineFrom = shortest * 86 >> 8, hallsUntil = 8 + more;          // a third of the way in, and well before its end
    for (int step = 0; step < shortest || (step < longest && CellsBeforeCpu(here).empty()); ++step) {
        const std::vector<Way> ways = WaysOn(here, step >= shortest);
        if (ways.empty())
            return Setback::NoWayOn;
        const Way way = ways[dice.Below(static_cast<int>(ways.size()))];

        int next = PlanGrid::Nobody;
        if (step > 0 && step < hallsUntil && plan.giant < 0)
            next = plan.giant = AddGiant(way);
        if (next < 0 && step >= engineFrom && step < hallsUntil && plan.hall < 0)
            next = plan.hall = AddEngineHall(way.Next());
        if (next < 0)
            next = AddPathRoom(way.Next(), step, shortest);
        if (!Connect(here, next, way))
            return Setback::NoWayOn;
        plan.path.push_back(here = next);
    }

    if (plan.giant < 0)
        return Setback::NoGiantHall;
    const std::vector<Int3> doors = CellsBeforeCpu(here);
    if (doors.empty())
        return Setback::NoWayToCpu;
    AddCathedral(here, doors[dice.Below(static_cast<int>(doors.size()))].x);
    return {};
}

/// Every way to a free cell, as often as it appeals.
std::vector<Builder::Way> Builder::WaysOn(int room, bool nearEnd) const
{
    std::vector<Way> ways;
    for (const Int3 cell : Cells(plan.rooms[room]))
        for (const int side : {East, West, North, South}) {
            const Way way{cell, side};
            const Int3 next = way.Next();
            const bool atRim = std::abs(next.x) == PlanGrid::Columns; // where only a giant hall leads
            if (!grid.Free(next) || !GiantOpens(room, way) || (atRim && room != plan.giant))
                continue;
            if (nearEnd && side != North && next.z != PlanGrid::Rows)
                continue;
            ways.insert(ways.end(), Appeal(room, way) + (nearEnd && next.y == CpuStorey ? 2 : 0), way);
        }
    return ways;
}

int Builder::Appeal(int room, Way way) const
{
    const Int3 next = way.Next();
    const bool forward = way.side == North, across = way.side == East || way.side == West;
    switch (idea) {
    case LevelIdea::Loops: { // wind past rooms that can be joined later
        const auto joinable = [&](Int3 side) {
            const int other = grid.RoomAt(next + side);
            return other > 0 && other != room;
        };
        return (across ? 2 : 1) + 3 * static_cast<int>(std::ranges::count_if(Sideways, joinable));
    }
    case LevelIdea::Wings: return (forward ? 2 : 1) + (next.x == 0 ? 8 : 0);
    default: return forward ? 4 : 1;
    }
}

int Builder::AddPathRoom(Int3 cell, int step, int shortest)
{
    float tall = step == 0 ? 0.35f : 0.25f, wide = step == 0 ? 0 : 0.5f;
    if (idea == LevelIdea::Deepening) {
        const float progress = Clamp01(static_cast<float>(step) / static_cast<float>(shortest));
        tall = 0.45f * progress;
        wide = progress < 0.35f ? 0 : 0.7f * progress + 0.3f;
    }
    return AddRoom(cell, GenRole::Path, tall, wide);
}

/// A hall of two storeys over all cells between two corners, or none where they aren't free.
int Builder::AddHall(Int3 corner, Int3 opposite, RoomType type, BoxStyle style, BoxShape shape)
{
    for (const int drop : {0, 1}) {
        GenRoom hall{.type = type,
                     .cellMin = glm::min(corner, opposite) - Int3{0, drop, 0},
                     .cellMax = glm::max(corner, opposite) + Int3{0, 1 - drop, 0}};
        if (std::ranges::all_of(Cells(hall), [&](Int3 cell) { return grid.Free(cell); })) {
            hall.box = SpaceOver(hall, 12, 12, 26, style, shape);
            return Add(std::move(hall));
        }
    }
    return PlanGrid::Nobody;
}

/// Three by three cells, entered in the middle of a side.
int Builder::AddGiant(Way way)
{
    const Int3 near = way.Next(), far = near + 2 * Sideways[way.side];
    const Int3 aside = Sideways[way.side == East || way.side == West ? North : East];
    const int hall =
        AddHall(glm::min(near, far) - aside, glm::max(near, far) + aside, RoomType::GiantHall, hallStyle, BoxShape::RingGallery);
    if (hall >= 0)
        plan.rooms[hall].box.theme = plan.theme + 1;
    return hall;
}

int Builder::AddEngineHall(Int3 cell)
{
    constexpr Int3 Square[] = {{1, 0, 1}, {1, 0, -1}, {-1, 0, 1}, {-1, 0, -1}}, Oblong[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}};
    const auto add = [&](Int3 far) { return AddHall(cell, cell + far, RoomType::EngineRoom, BoxStyle::Engine, BoxShape::Box); };
    if (squareHall)
        for (const Int3 far : Square)
            if (const int hall = add(far); hall >= 0)
                return hall;
    for (const Int3 far : Oblong)
        if (std::abs(cell.x + far.x) < PlanGrid::Columns)
            if (const int hall = add(far); hall >= 0)
                return hall;
    return PlanGrid::Nobody;
}

/// The cells of a room from which a door can lead into the CPU chamber.
std::vector<Int3> Builder::CellsBeforeCpu(int room) const
{
    std::vector<Int3> cells = Cells(plan.rooms[room]);
    std::erase_if(cells, [](Int3 cell) { return cell.z != PlanGrid::Rows || cell.y != CpuStorey; });
    return cells;
}

/// The CPU chamber and the exit behind it, both in the given column.
void Builder::AddCathedral(int last, int column)
{
    constexpr float Start = 210, ExitGap = 6, ExitLength = 12, ExitHeight = 11, ExitHalf = 7;
    constexpr int LockedIn = 3; // behind all three locks
    const Vec3 door = PlanGrid::Floor({column, CpuStorey, 0}), size = CathedralBuilder::Size;

    GenRoom cpu{.role = GenRole::Cpu, .type = RoomType::Reactor, .segment = LockedIn};
    cpu.cellMin = {column, CpuStorey, PlanGrid::Rows + 1}, cpu.cellMax = {column, CpuStorey + 1, PlanGrid::Rows + 2};
    cpu.box = {
        .min = {door.x - size.x / 2, door.y, Start}, .max = {door.x + size.x / 2, door.y + size.y, Start + size.z}, .axis = 2};
    cpu.box.style = static_cast<int>(BoxStyle::Cathedral);

    GenRoom exit{.role = GenRole::Exit, .type = RoomType::Entrance, .segment = LockedIn};
    exit.cellMin = exit.cellMax = {column, CpuStorey, PlanGrid::Rows + 3};
    exit.box = {.min = {door.x - ExitHalf, door.y, cpu.box.max.z + ExitGap},
                .max = {door.x + ExitHalf, door.y + ExitHeight, cpu.box.max.z + ExitGap + ExitLength},
                .axis = 2};
    exit.box.style = static_cast<int>(BoxStyle::Entrance);

    plan.cpu = Add(std::move(cpu));
    plan.path.push_back(plan.cpu);
    StraightPassage(last, plan.cpu, column);
    plan.exit = Add(std::move(exit));
    StraightPassage(plan.cpu, plan.exit, column);
}

/// A wide passage northward, made whatever the shape of its rooms.
void Builder::StraightPassage(int a, int b, int column)
{
    constexpr float Half = 6, Height = 10, ProbedHalf = 4;
    const Vec3 door = PlanGrid::Floor({column, CpuStorey, 0});
    const FacilityBox& from = plan.rooms[a].box;
    const float reach = std::max(Penetration(from, North, door.x, door.y, ProbedHalf).value_or(1), 1.0f);
    Join(a, b, North, {door.x, Half, door.y, door.y + Height}, from.max.z - reach, plan.rooms[b].box.min.z + 1);
}

} // namespace Korvane::Facility::GeneratedLayout
