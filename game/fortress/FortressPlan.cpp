#include "game/fortress/FortressPlan.h"

#include "game/common/Way.h"
#include "game/facility/DoorPlacement.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/SpaceShape.h"
#include "game/halls/CathedralBuilder.h"
#include "game/halls/GiantHallBuilder.h"

#include <optional>

namespace Korvane::Facility {

using namespace FacilityBuilder;

namespace {

/// Adds the passages, and to each what bars it or frames it.
class Passages {
public:
    Passages(const GenLevel& plan, FacilityLayout& layout, WeakWalls& weakWalls)
        : plan(plan), layout(layout), weakWalls(weakWalls),
          dice(PairHash(static_cast<uint32_t>(plan.seed) ^ 0x5A17C3, static_cast<uint32_t>(plan.sector) * 131 + 19))
    {
    }

    void Add()
    {
        for (const GenLink& link : plan.links)
            if (link.secret)
                AddSecret(link);
            else
                AddOpen(link);
        if (jammed == 0 && spare) { // every level has a door that is stuck
            FacilityBox& frame = layout.boxes[*spare];
            frame.style = 0;
            frame.theme = FrameTheme::Jammed;
        }
    }

private:
    static constexpr int KeycardStyle = 3, MostSliding = 2, MostJammed = 2;

    void AddSecret(const GenLink& link)
    {
        layout.boxes.push_back(link.corridor);
        layout.boxes.push_back(link.seal);
        layout.shortcutSeals.push_back(link.doorCenter);
        layout.shortcutDuct = layout.hasShortcut = true;
    }

    void AddOpen(const GenLink& link)
    {
        layout.corridors.push_back(link.corridor);
        layout.boxes.push_back(link.corridor);
        if (link.bulkhead)
            AddBulkhead(link);
        else if (link.grate)
            weakWalls.AddGrate(layout, link.corridor, link.doorCenter);
        else if (link.lockColour >= 0)
            AddFrame(link, KeycardStyle, link.lockColour + 1);
        else
            AddDoorway(link);
    }

    /// Doors that slide lead into the halls, and some others are jammed or walled up. The ways in and out stay free.
    void AddDoorway(const GenLink& link)
    {
        const auto joins = [&](int room) { return link.a == room || link.b == room; };
        const bool end = joins(0) || joins(plan.exit), hall = joins(plan.giant) || joins(plan.hall);
        if (hall && !end && sliding < MostSliding) {
            ++sliding;
            return AddFrame(link, 0, FrameTheme::Sliding);
        }
        if (!end && jammed < MostJammed && dice.Fraction() < 0.32f) {
            ++jammed;
            return AddFrame(link, 0, FrameTheme::Jammed);
        }
        if (!end) {
            if (dice.Fraction() < 0.58f)
                return AddBulkhead(link);
            if (!spare)
                spare = layout.boxes.size();
        }
        AddFrame(link, dice.Coin() ? 0 : 1, FrameTheme::Plain);
    }

    void AddBulkhead(const GenLink& link) { weakWalls.AddBulkhead(layout, link.corridor, link.doorCenter); }
    void AddFrame(const GenLink& link, int style, int theme)
    {
        layout.boxes.push_back(MakeFrameBox(link.doorCenter, link.Axis(), link.doorWidth, link.doorHeight, style, theme));
    }

    const GenLevel& plan;
    FacilityLayout& layout;
    WeakWalls& weakWalls;
    SeededStream dice;
    int sliding = 0, jammed = 0;
    std::optional<size_t> spare; ///< the first plain frame: a box
};

void AddPipes(const GenLevel& plan, FacilityLayout& layout, SeededStream& dice)
{
    constexpr float BelowCeiling = 1.4f, Aside = 0.35f, Chance = 0.45f;
    constexpr int QuarterMetres = 3; // its radius
    for (const GenRoom& room : plan.rooms) {
        const bool low = room.cellMin.y == room.cellMax.y;
        if ((room.role != GenRole::Path && room.role != GenRole::Cache) || !low || dice.Fraction() > Chance)
            continue;
        const HallAxes axes(room.box);
        Vec3 middle = room.box.Center() + axes.across * (axes.lat * (dice.Coin() ? Aside : -Aside));
        middle.y = room.box.max.y - BelowCeiling;
        const Vec3 reach = axes.along * axes.half; // from wall to wall
        layout.boxes.push_back(
            {.min = middle - reach, .max = middle + reach, .kind = BoxKind::Pipe, .axis = dice.Below(3), .style = QuarterMetres});
    }
}

void AddRoute(const GenLevel& plan, FacilityLayout& layout)
{
    constexpr float Height = 3.5f, FromWall = 9;
    for (const int index : plan.path) {
        const FacilityBox& box = layout.rooms[index].box;
        Vec3 point = box.Center();
        point.y = box.min.y + Height;
        if (index == plan.giant) // around what stands in its middle
            point = GiantHallBuilder::Point(box, 45, HallMeasures(box).radius - FromWall, Height);
        layout.route.push_back(point);
    }
    layout.pathLength = Way(layout.route).Length();
}

} // namespace

FacilityLayout FortressPlan::Make(const GenLevel& plan, SeededStream& dice, WeakWalls& weakWalls)
{
    FacilityLayout layout;
    layout.seed = plan.seed;
    layout.attempts = plan.attempts;
    layout.theme = plan.theme;
    for (const GenRoom& room : plan.rooms) {
        const bool machineHall = static_cast<int>(layout.rooms.size()) == plan.hall;
        layout.rooms.push_back({.type = room.type, .box = room.box, .doors = room.doors, .machineHall = machineHall});
        layout.boxes.push_back(room.box);
    }
    Passages(plan, layout, weakWalls).Add();
    AddPipes(plan, layout, dice);
    CathedralBuilder::AddLayoutBoxes(layout, layout.rooms[plan.cpu], BalconySeed(plan.seed, plan.sector));
    FacilityStructures::PlanLayoutBoxes(layout);
    AddRoute(plan, layout);
    layout.Measure();
    return layout;
}

Vec3 FortressPlan::Mouth(const FacilityBox& hall, const GenLink& link)
{
    const int axis = link.Axis();
    Vec3 mouth = link.corridor.Center();
    mouth[axis] = (mouth[axis] > hall.Center()[axis] ? hall.max : hall.min)[axis];
    return mouth;
}

} // namespace Korvane::Facility
