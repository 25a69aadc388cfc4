#include "game/fortress/SandboxFacilityPlan.h"

#include "game/common/SeededStream.h"
#include "game/common/Way.h"
#include "game/facility/DoorPlacement.h"
#include "game/facility/FacilityStructures.h"
#include "game/fortress/SandboxShortcut.h"
#include "game/halls/CathedralBuilder.h"

#include <optional>
#include <stdexcept>

namespace Korvane::Facility {
namespace {

using namespace FacilityBuilder;
using namespace SandboxFacilityPlan;

constexpr RoomType Sequence[] = {RoomType::FuelStorage, RoomType::ContainmentLab, RoomType::HvacShaft, RoomType::EngineRoom,
                                 RoomType::Reactor};
constexpr int JammedCorridor = 2;

struct Sizes {
    Vec2 x, y, z;
};
Sizes SizesOf(RoomType type)
{
    switch (type) {
    case RoomType::FuelStorage: return {{24, 28}, {17, 20}, {24, 28}};
    case RoomType::ContainmentLab: return {{20, 24}, {13, 15}, {22, 26}};
    case RoomType::HvacShaft: return {{20, 22}, {32, 36}, {20, 22}};
    default: return {{24, 30}, {18, 22}, {24, 28}};
    }
}

BoxStyle StyleOf(RoomType type)
{
    switch (type) {
    case RoomType::FuelStorage: return BoxStyle::Fuel;
    case RoomType::ContainmentLab: return BoxStyle::Lab;
    case RoomType::HvacShaft: return BoxStyle::Hvac;
    case RoomType::EngineRoom: return BoxStyle::Engine;
    default: return BoxStyle::Cathedral;
    }
}

float RoundedIn(SeededStream& dice, Vec2 range) { return std::nearbyint(dice.Range(range.x, range.y)); }

Vec3 RoomSize(RoomType type, SeededStream& dice)
{
    if (type == RoomType::Reactor)
        return CathedralBuilder::Size;
    const Sizes sizes = SizesOf(type);
    const float x = RoundedIn(dice, sizes.x), y = RoundedIn(dice, sizes.y);
    return {x, y, RoundedIn(dice, sizes.z)};
}

float UpperLevel(float roomHeight, float corridorHeight) { return std::floor(roomHeight - corridorHeight - 1.5f); }

/// How high above a room's floor a corridor joins it.
float PickLevel(float roomHeight, float corridorHeight, SeededStream& dice, float groundChance)
{
    constexpr float LeastUpper = 6;
    const float upper = UpperLevel(roomHeight, corridorHeight);
    return upper >= LeastUpper && dice.Fraction() > groundChance ? upper : 0;
}

/// One attempt: a chain of rooms that may run into itself.
class Chain {
public:
    Chain(int seed, int attempt, bool straight)
        : dice(((static_cast<uint32_t>(seed) * 7919u + static_cast<uint32_t>(attempt) * 3246599u) | 1u) + 104736u),
          attempt(attempt), straight(straight), shaftFromAbove(dice.Coin())
    {
        layout.seed = seed;
        layout.attempts = attempt + 1;
    }

    std::optional<FacilityLayout> Plan()
    {
        layout.rooms.push_back({.type = RoomType::Entrance,
                                .box = {.min = {-9, -5, -10}, .max = {9, 6, 8}, .style = static_cast<int>(BoxStyle::Entrance)}});
        for (const RoomType type : Sequence)
            if (!AddRoom(type))
                return {};
        Shape();
        return std::move(layout);
    }

private:
    bool AddRoom(RoomType type)
    {
        constexpr float Highest = 30, Lowest = -26;
        const Room& prev = layout.rooms.back();
        const Vec3 size = RoomSize(type, dice);
        const float prevHeight = prev.box.Size().y;
        passage.width = RoundedIn(dice, {11, 13});
        const float cap = RoundedIn(dice, {9, 11});
        passage.height = std::min(cap, std::min(size.y, prevHeight) - 1);

        const bool fromShaft = prev.type == RoomType::HvacShaft;
        float leaves;
        if (!fromShaft)
            leaves = PickLevel(prevHeight, passage.height, dice, 0.7f);
        else
            leaves = shaftFromAbove ? 0 : UpperLevel(prevHeight, passage.height);
        float enters;
        if (type == RoomType::HvacShaft)
            enters = shaftFromAbove ? UpperLevel(size.y, passage.height) : 0;
        else
            enters = PickLevel(size.y, passage.height, dice, 0.65f);

        passage.floor = prev.box.min.y + leaves;
        float floor = passage.floor - enters;
        if (floor + size.y > Highest || floor < Lowest)
            floor = passage.floor;
        for (const int side : SidesFrom(prev)) {
            constexpr int Tries = 3;
            constexpr float Longer = 6;
            for (int i = 0; i < Tries; ++i)
                if (TryPlace(type, side, size, floor, RoundedIn(dice, {14, 22}) + Longer * static_cast<float>(i))) {
                    lastExit = side;
                    return true;
                }
        }
        return false;
    }

    std::vector<int> SidesFrom(const Room& prev)
    {
        constexpr int Ahead = 2, Back = 3;
        constexpr float Widest = 45, Hindmost = -20;
        const size_t index = layout.rooms.size() - 1;
        if (straight || index == 0)
            return {Ahead};
        std::vector<int> sides{0, 1, 2, 3};
        for (int j = 3; j > 0; --j)
            std::swap(sides[j], sides[dice.Below(j + 1)]);
        if (dice.Fraction() < 0.4f) {
            std::erase(sides, Ahead);
            sides.insert(sides.begin(), Ahead);
        }
        const Vec3 centre = prev.box.Center();
        std::erase_if(sides, [&](int side) {
            return side == Opposite(lastExit) || (side == 0 && centre.x > Widest) || (side == 1 && centre.x < -Widest) ||
                   (side == Back && (index <= 2 || centre.z < Hindmost));
        });
        return sides;
    }

    /// The middle of a corridor or room that lies within a wall, 2 m off its corners.
    float Shifted(float middle, float wallLength)
    {
        const float slack = std::max(0.0f, (wallLength - passage.width) / 2 - 2);
        return std::nearbyint(middle + dice.Range(-slack, slack));
    }

    bool TryPlace(RoomType type, int side, Vec3 size, float floor, float length)
    {
        constexpr float Into = 0.25f; ///< the corridor reaches into both rooms
        const FacilityBox prev = layout.rooms.back().box;
        const int along = SideAxis(side), lateral = LateralAxis(side);
        const auto sign = static_cast<float>(SideSign(side));
        const float wall = (sign > 0 ? prev.max : prev.min)[along];

        const float middle = Shifted(prev.Center()[lateral], prev.Size()[lateral]);
        const auto box = [&](float from, float to, float centre, float width, float y, float height) {
            FacilityBox made;
            made.min[along] = std::min(from, to), made.max[along] = std::max(from, to);
            made.min[lateral] = centre - width / 2, made.max[lateral] = centre + width / 2;
            made.min.y = y, made.max.y = y + height;
            return made;
        };
        FacilityBox corridor =
            box(wall - Into * sign, wall + (length + Into) * sign, middle, passage.width, passage.floor, passage.height);
        corridor.kind = BoxKind::Corridor;
        corridor.axis = along;
        FacilityBox room = box(wall + length * sign, wall + (length + size[along]) * sign, Shifted(middle, size[lateral]),
                               size[lateral], floor, size.y);
        room.style = static_cast<int>(StyleOf(type));
        if (Blocked(room) || Blocked(corridor))
            return false;

        const Door door{side, middle - passage.width / 2, middle + passage.width / 2, passage.floor,
                        passage.floor + passage.height};
        Room& from = layout.rooms.back();
        from.doors.push_back(door);
        from.exit = OnWall(prev, side, middle, passage.floor + 1);
        from.hasExit = true;
        Room to{.type = type, .box = room, .doors = {door}};
        to.doors[0].side = Opposite(side);
        to.entry = OnWall(room, Opposite(side), middle, passage.floor + 1);
        to.hasEntry = true;
        layout.rooms.push_back(std::move(to));
        layout.corridors.push_back(corridor);
        return true;
    }

    /// By anything but the last room, to which it is joined.
    bool Blocked(const FacilityBox& box) const
    {
        constexpr float Clearance = 3;
        for (size_t i = 0; i + 1 < layout.rooms.size(); ++i)
            if (Overlaps(box, layout.rooms[i].box, Clearance))
                return true;
        return std::ranges::any_of(layout.corridors,
                                   [&](const FacilityBox& corridor) { return Overlaps(box, corridor, Clearance); });
    }

    void Shape()
    {
        constexpr BoxShape Shapes[] = {BoxShape::Octagon,  BoxShape::Dome,        BoxShape::HexTunnel, BoxShape::SlantedHull,
                                       BoxShape::Cylinder, BoxShape::DoubleDonut, BoxShape::Trapezoid};
        for (size_t i = 0; i < layout.rooms.size(); ++i) {
            FacilityBox& box = layout.rooms[i].box;
            if (layout.rooms[i].type != RoomType::Reactor)
                box.shape = Shapes[(static_cast<size_t>(attempt) + i) % std::size(Shapes)];
            if (i == 0 && box.shape == BoxShape::DoubleDonut) // its middle is solid, and the pilot starts there
                box.shape = BoxShape::Trapezoid;
            layout.boxes.push_back(box);
        }
        for (size_t i = 0; i < layout.corridors.size(); ++i) {
            FacilityBox& corridor = layout.corridors[i];
            corridor.shape = BoxShape::HexTunnel;
            OpenInto(layout.rooms[i].box, layout.rooms[i].doors.back(), corridor);
            OpenInto(layout.rooms[i + 1].box, layout.rooms[i + 1].doors.front(), corridor);
            layout.boxes.push_back(corridor);
        }
    }

    /// Most shapes lean into their box: a corridor goes on until it is in the open.
    static void OpenInto(const FacilityBox& room, const Door& door, FacilityBox& corridor)
    {
        constexpr float Edge = 1;
        const int axis = SideAxis(door.side);
        float& end = (SideSign(door.side) > 0 ? corridor.min : corridor.max)[axis];
        for (const float lateral : {door.latMin + Edge, door.latMax - Edge})
            for (const float y : {door.yMin + Edge, (door.yMin + door.yMax) / 2}) {
                const float wall = FacilityStructures::FindInnerWallCoord(room, door.side, lateral, y).coordinate;
                end = SideSign(door.side) > 0 ? std::min(end, wall) : std::max(end, wall);
            }
    }

    FacilityLayout layout;
    SeededStream dice;
    int attempt;
    bool straight;
    bool shaftFromAbove; ///< one falls through it, or climbs
    int lastExit = 3;
    /// The one that is being placed.
    struct {
        float width, height, floor;
    } passage{};
};

void AddDoorways(FacilityLayout& layout)
{
    for (int i = 0; i < static_cast<int>(layout.corridors.size()); ++i) {
        const FacilityBox corridor = layout.corridors[i];
        const Vec3 middle = corridor.Center(), size = corridor.Size();
        const int last = static_cast<int>(layout.corridors.size()) - 1;
        if (i == Bulkhead.corridor)
            layout.AddSlab(corridor, middle, Bulkhead.thickness, BoxKind::Bulkhead);
        else if (i == Grate.corridor)
            layout.AddSlab(corridor, middle, Grate.thickness, BoxKind::Grate);
        else
            layout.boxes.push_back(MakeFrameBox(middle, corridor.axis, size[2 - corridor.axis], size.y, 0,
                                                i == last             ? FrameTheme::Sliding
                                                : i == JammedCorridor ? FrameTheme::Jammed
                                                                      : FrameTheme::Plain));
    }
}

void BuildRoute(FacilityLayout& layout)
{
    constexpr float BeforeCore = 15, Step = 0.5f;
    std::vector<Vec3>& route = layout.route;
    route = {{0, layout.rooms[0].box.min.y + 1, 0}};
    for (const Room& room : layout.rooms) {
        if (room.hasEntry)
            route.push_back(room.entry);
        Vec3 centre = room.box.Center();
        centre.y = route.back().y;
        if (room.type == RoomType::Reactor) {
            if (const float far = glm::distance(route.back(), centre); far > BeforeCore)
                route.push_back(glm::mix(centre, route.back(), BeforeCore / far));
            break;
        }
        if (!room.hasExit)
            continue;
        route.push_back(centre);
        if (std::abs(room.exit.y - centre.y) > Step)
            route.push_back({centre.x, room.exit.y, centre.z});
        route.push_back(room.exit);
    }
    layout.pathLength = Way(route).Length();
}

std::optional<FacilityLayout> TryGenerate(int seed, int attempt, bool straight)
{
    std::optional<FacilityLayout> planned = Chain(seed, attempt, straight).Plan();
    if (!planned)
        return {};
    FacilityLayout& layout = *planned;
    AddDoorways(layout);
    CathedralBuilder::AddLayoutBoxes(layout, layout.rooms.back(), SeedFor(seed, CathedralStep));
    AddShortcut(layout);
    FacilityStructures::PlanLayoutBoxes(layout);
    BuildRoute(layout);
    layout.Measure();
    return planned;
}

} // namespace

FacilityLayout SandboxFacilityPlan::Generate(int seed)
{
    constexpr int Attempts = 40, StraightOnes = 4;
    constexpr int64_t MaxVoxels = 42'000'000;
    std::optional<FacilityLayout> fits, smallest;
    for (int i = 0; i < Attempts; ++i) {
        std::optional<FacilityLayout> layout = TryGenerate(seed, i, i >= Attempts - StraightOnes);
        if (!layout)
            continue;
        const int64_t size = layout->VoxelCount();
        if (size <= MaxVoxels && layout->hasShortcut)
            return std::move(*layout);
        if (!smallest || size < smallest->VoxelCount())
            smallest = layout;
        if (!fits && size <= MaxVoxels)
            fits = std::move(layout);
    }
    if (!smallest)
        throw std::runtime_error(fmt::format("No facility could be planned from seed {}.", seed));
    return std::move(fits ? *fits : *smallest);
}

} // namespace Korvane::Facility
