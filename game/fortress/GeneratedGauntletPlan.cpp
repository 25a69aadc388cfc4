#include "game/fortress/GeneratedGauntletPlan.h"

#include "game/common/Way.h"
#include "game/facility/DoorPlacement.h"

namespace Korvane::Facility {

using namespace FacilityBuilder;
using namespace GeneratedGauntletBuilder;

GeneratedGauntletBuilder::Plan GeneratedGauntletBuilder::Make(int seed, int tier)
{
    constexpr float Shortest = 30, ToExit = 11, Turns = 0.65f, Chasms = 0.7f;
    constexpr float HallToHall = 62, MostAside = 90; ///< metres from the middle line
    SeededStream dice(static_cast<uint32_t>(tier) * 0x4822A3E9u + static_cast<uint32_t>(seed) * 0x4C7F6DD1u + 0x4A8AC6B0u);
    const int extra = static_cast<int>(dice.Draw() >> 31), halls = 3 + extra, lastTurn = 2 + extra;
    using enum GauntletHazard;
    GauntletHazard hazards[] = {Crushers, Beams, Presses, Nest};
    for (int i = 3; i > 0; --i)
        std::swap(hazards[i], hazards[dice.Below(i + 1)]);

    Plan plan;
    Vec3 from{0, 0, 8}, dir = Forward;
    for (int i = 0;; ++i) {
        const Vec3 to = from + dir * (Shortest + static_cast<float>(dice.Below(13)));
        plan.legs.push_back({from, to, dir, hazards[i % 4]});
        if (i == halls)
            break;
        const Hall& hall = plan.halls.emplace_back(to + dir * HallHalf, i % 2 == 1 && dice.Fraction() < Chasms);
        const bool turns = dir == Forward && i < lastTurn && dice.Fraction() < Turns;
        dir = Forward;
        if (turns) {
            const float side = dice.Coin() ? 1.0f : -1.0f;
            dir = Right * (std::abs(hall.center.x + side * HallToHall) > MostAside ? -side : side);
        }
        from = hall.center + dir * HallHalf;
    }
    plan.exit = plan.legs.back().to + Forward * ToExit;
    return plan;
}

namespace {

void AddDoor(Room& room, Vec3 at, Vec3 outward)
{
    constexpr float HalfWidth = 6.5f, Height = 10;
    const int side = outward.x > 0.5f ? 0 : outward.x < -0.5f ? 1 : outward.z > 0 ? 2 : 3;
    const float lateral = at[LateralAxis(side)];
    room.doors.push_back({side, lateral - HalfWidth, lateral + HalfWidth, 0, Height});
}

Room MakeRoom(RoomType type, BoxStyle style, BoxShape shape, Vec3 min, Vec3 max)
{
    return {.type = type, .box = {.min = min, .max = max, .style = static_cast<int>(style), .shape = shape}};
}

FacilityBox Tunnel(const Leg& leg)
{
    constexpr float Overlap = 2.5f;
    const bool presses = leg.hazard == GauntletHazard::Presses; // they need room above
    const Vec3 a = leg.from - leg.dir * Overlap, b = leg.to + leg.dir * Overlap;
    const Vec3 aside = glm::abs(leg.Side()) * (presses ? 7.0f : 6.0f);
    return {.min = glm::min(a, b) - aside,
            .max = glm::max(a, b) + aside + Up * (presses ? 12.0f : 10.0f),
            .kind = BoxKind::Corridor,
            .axis = leg.Axis(),
            .shape = BoxShape::HexTunnel};
}

void AddRooms(const Plan& plan, FacilityLayout& layout)
{
    const std::vector<Leg>& legs = plan.legs;
    layout.rooms.push_back(MakeRoom(RoomType::Entrance, BoxStyle::Entrance, BoxShape::Box, {-8, 0, -10}, {8, 10, 8}));
    AddDoor(layout.rooms.back(), legs[0].from, legs[0].dir);
    for (size_t i = 0; i < plan.halls.size(); ++i) {
        const auto& [centre, chasm] = plan.halls[i];
        layout.rooms.push_back(MakeRoom(
            chasm ? RoomType::HvacShaft : RoomType::EngineRoom, chasm ? BoxStyle::Hvac : BoxStyle::Engine, BoxShape::Octagon,
            centre - Vec3{HallHalf, chasm ? 12 : 2, HallHalf}, centre + Vec3{HallHalf, 14, HallHalf}));
        AddDoor(layout.rooms.back(), legs[i].to, -legs[i].dir);
        AddDoor(layout.rooms.back(), legs[i + 1].from, legs[i + 1].dir);
    }
    layout.rooms.push_back(MakeRoom(RoomType::FuelStorage, BoxStyle::Fuel, BoxShape::Dome, plan.exit - Vec3{11, 0, 11},
                                    plan.exit + Vec3{11, 13, 11}));
    AddDoor(layout.rooms.back(), legs.back().to, -legs.back().dir);
}

void AddDoorways(const Plan& plan, FacilityLayout& layout, SeededStream& dice, WeakWalls& weakWalls)
{
    constexpr float Inside = 1.2f;
    const int count = static_cast<int>(plan.legs.size());
    const int bulkhead = 1 + dice.Below(count - 1), grate = (bulkhead + dice.Below(count - 2)) % (count - 1) + 1;
    const FacilityBox &walled = layout.corridors[bulkhead], &grated = layout.corridors[grate];
    weakWalls.AddBulkhead(layout, walled, walled.Center());
    weakWalls.AddGrate(layout, grated, grated.Center());
    for (int i = 0; i < count; ++i) {
        const Leg& leg = plan.legs[i];
        const Vec3 clear = layout.corridors[i].Size();
        const auto frame = [&](Vec3 at, int style) {
            layout.boxes.push_back(MakeFrameBox(at + Up * (clear.y / 2), leg.Axis(), clear[2 - leg.Axis()], clear.y, style % 2));
        };
        frame(leg.from + leg.dir * Inside, i);
        frame(leg.to - leg.dir * Inside, i + 1);
    }
}

/// A room behind a sealed duct, beside the first hall that has space there.
std::optional<Vec3> AddSecret(const Plan& plan, FacilityLayout& layout)
{
    constexpr float Clearance = 2;
    for (size_t i = 0; i < plan.halls.size(); ++i)
        for (const float s : {1.0f, -1.0f}) {
            const auto& [centre, chasm] = plan.halls[i];
            const int side = s > 0 ? 0 : 1;
            const auto box = [&](float from, float to, float low, float high, float half) {
                return FacilityBox{.min = {centre.x + std::min(from * s, to * s), low, centre.z - half},
                                   .max = {centre.x + std::max(from * s, to * s), high, centre.z + half}};
            };
            FacilityBox space = box(20, 34, 0, 11, 8);
            if (chasm || std::ranges::any_of(layout.rooms[i + 1].doors, [&](const Door& door) { return door.side == side; }) ||
                std::ranges::any_of(layout.boxes, [&](const FacilityBox& other) { return Overlaps(other, space, Clearance); }))
                continue;
            space.style = static_cast<int>(BoxStyle::Lab);
            layout.rooms.push_back(
                {.type = RoomType::ContainmentLab, .box = space, .doors = {{Opposite(side), centre.z - 3, centre.z + 3, 1, 7}}});
            layout.boxes.push_back(space);
            layout.boxes.push_back(box(15.5f, 20.5f, 1, 7, 3));
            layout.boxes.back().kind = BoxKind::Duct;
            layout.boxes.push_back(box(13.4f, 15.6f, 0.5f, 7.5f, 3.5f));
            layout.boxes.back().kind = BoxKind::Shortcut;
            layout.shortcutSeals.push_back(layout.boxes.back().Center());
            layout.hasShortcut = true;
            return Vec3{centre.x + 27 * s, 4.5f, centre.z};
        }
    return {};
}

} // namespace

FacilityLayout GeneratedGauntletBuilder::LayOut(const Plan& plan, int seed, SeededStream& dice, WeakWalls& weakWalls,
                                                std::optional<Vec3>& secret)
{
    FacilityLayout layout;
    layout.seed = seed;
    AddRooms(plan, layout);
    for (const Room& room : layout.rooms)
        layout.boxes.push_back(room.box);
    for (const Leg& leg : plan.legs) {
        layout.corridors.push_back(Tunnel(leg));
        layout.boxes.push_back(layout.corridors.back());
    }
    AddDoorways(plan, layout, dice, weakWalls);
    secret = AddSecret(plan, layout);

    layout.route = {{0, 3.5f, 0}};
    for (const Hall& hall : plan.halls)
        layout.route.push_back(hall.center + Up * 3.5f);
    layout.route.push_back(plan.exit + Up * 4.0f);
    layout.pathLength = Way(layout.route).Length();
    return layout;
}

} // namespace Korvane::Facility
