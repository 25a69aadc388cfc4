#include "game/common/SeededStream.h"
#include "game/facility/FacilityStructures.h"
#include "game/halls/CathedralBuilder.h"

// What of the cathedral is carved with the shell: the pit, the skylights, and the doors behind its balconies.
namespace Korvane::Facility {

using namespace FacilityBuilder;

namespace {

/// Part of a wall that something takes up.
struct Zone {
    int side;
    float lat0, lat1, y0, y1;

    bool Near(const Zone& other, float aside, float below, float above) const
    {
        return side == other.side && lat1 > other.lat0 - aside && lat0 < other.lat1 + aside && y1 > other.y0 - below &&
               y0 < other.y1 + above;
    }
};

/// Hangs balconies on the chamber's walls, some with a stair to the floor or to another one.
class Balconies {
public:
    Balconies(FacilityLayout& layout, const Room& room, uint32_t seed) : layout(layout), room(room), dice(seed) {}

    void Plan()
    {
        layout.plannedBalconies.clear();
        AddDoorLandings();
        const std::vector<Spot> spots = ShuffledSpots();
        remaining = 4 + dice.Below(2);
        for (const Spot spot : spots)
            if (remaining > 0 && onWall[spot.side] < MostOnWall)
                TryBalcony(spot);
    }

private:
    static constexpr float Half = 2, Heights[] = {6.5f, 13, 19.5f}, Low = Heights[0];
    static constexpr int MostOnWall = 2, MostStairs = 2;

    struct Spot {
        int side;
        float lateral;
    };

    void AddDoorLandings()
    {
        constexpr float Raised = 2.5f, Least = 3, Reach = 6, Below = 2.5f;
        for (const Door& door : room.doors) {
            if (door.yMin <= floor + Raised)
                continue;
            const float middle = door.Middle(), half = std::max((door.latMax - door.latMin) / 2 + 0.5f, Least);
            layout.plannedBalconies.push_back(
                {.side = door.side, .lat = middle, .halfW = half, .yTop = door.yMin, .reach = Reach, .isDoorLanding = true});
            taken.push_back({door.side, middle - half, middle + half, door.yMin - Below, door.yMin});
        }
    }

    std::vector<Spot> ShuffledSpots()
    {
        constexpr float Spacing = 6, ToEnd = 2.5f;
        std::vector<Spot> spots;
        for (int side = 0; side < 4; ++side) {
            const float length = room.box.Size()[LateralAxis(side)], left = std::fmod(length, Spacing);
            for (float at = left / 2 + 3.75f; at + ToEnd < length; at += Spacing)
                spots.push_back({side, room.box.min[LateralAxis(side)] + at});
        }
        for (int i = static_cast<int>(spots.size()) - 1; i > 0; --i)
            std::swap(spots[i], spots[dice.Below(i + 1)]);
        return spots;
    }

    static Zone Around(int side, float lateral, float top)
    {
        return {side, lateral - Half, lateral + Half, top - 2.5f, top + 3.5f};
    }

    bool IsFree(const Zone& zone) const
    {
        constexpr float FromCorner = 0.5f;
        const int axis = LateralAxis(zone.side);
        return zone.lat0 >= room.box.min[axis] + FromCorner && zone.lat1 <= room.box.max[axis] - FromCorner &&
               std::ranges::none_of(room.doors,
                                    [&](const Door& door) {
                                        return zone.Near({door.side, door.latMin, door.latMax, door.yMin, door.yMax}, 2, 2, 3);
                                    }) &&
               std::ranges::none_of(taken, [&](const Zone& other) { return zone.Near(other, 1, 3, 3); });
    }

    bool AddPocket(int side, float lateral, float sill)
    {
        constexpr float Width = 4;
        return FacilityStructures::AddWallDoorPocket(layout, room.box, side, lateral, sill, Width);
    }

    void Hang(const PlannedBalcony& balcony)
    {
        layout.plannedBalconies.push_back(balcony);
        taken.push_back(Around(balcony.side, balcony.lat, balcony.yTop));
        ++onWall[balcony.side];
        --remaining;
    }

    void TryBalcony(Spot spot)
    {
        const float height = Heights[dice.Below(stairs < MostStairs ? 2 : 3)], top = floor + height;
        if (!IsFree(Around(spot.side, spot.lateral, top)) || !AddPocket(spot.side, spot.lateral, top))
            return;
        PlannedBalcony balcony{
            .side = spot.side, .lat = spot.lateral, .halfW = Half, .yTop = top, .reach = dice.Range(7.0f, 9.0f)};
        if (stairs < MostStairs && height <= Heights[1]) {
            const float first = dice.Coin() ? 1.0f : -1.0f;
            for (const float way : {first, -first})
                if (TryStair(spot, height, way)) {
                    balcony.hasStair = true;
                    balcony.stairDir = way;
                    ++stairs;
                    break;
                }
        }
        Hang(balcony);
    }

    /// Down to the floor, or to a landing made for it.
    bool TryStair(Spot spot, float height, float way)
    {
        const float top = floor + height, near = spot.lateral + Half * way, far = near + StairLength * way;
        const Zone stair{spot.side, std::min(near, far), std::max(near, far), top - StairDrop - 1.5f, top};
        if (!IsFree(stair))
            return false;
        if (height > Low) {
            const float landing = far + Half * way;
            if (remaining < 2 || onWall[spot.side] >= MostOnWall || !IsFree(Around(spot.side, landing, floor + Low)) ||
                !AddPocket(spot.side, landing, floor + Low))
                return false;
            Hang({.side = spot.side, .lat = landing, .halfW = Half, .yTop = floor + Low, .reach = dice.Range(6.5f, 8.5f)});
        }
        taken.push_back(stair);
        return true;
    }

    static constexpr float StairLength = CathedralBuilder::StairLength, StairDrop = CathedralBuilder::StairDrop;

    FacilityLayout& layout;
    const Room room; ///< a copy: the layout may grow
    SeededStream dice;
    const float floor = room.box.min.y;
    std::vector<Zone> taken;
    int onWall[4] = {}, remaining = 0, stairs = 0;
};

} // namespace

const char* CathedralBuilder::VariantLabel(CathedralVariant variant)
{
    switch (variant) {
    case CathedralVariant::WaterPump: return "MASTER WATER PUMP";
    case CathedralVariant::MasterHvac: return "MASTER HVAC CORE";
    case CathedralVariant::FuelCore: return "MAIN FUEL CORE";
    default: return "SERVER CORE";
    }
}

void CathedralBuilder::AddLayoutBoxes(FacilityLayout& layout, const Room& room, uint32_t balconySeed)
{
    constexpr float Overlap = 0.25f, SkylightOffset = 11, SkylightHalf = 4, SkylightHeight = 3, FromOthers = 1;
    constexpr int Style = static_cast<int>(BoxStyle::Cathedral);
    const FacilityBox box = room.box;
    const Vec3 c = box.Center();
    layout.boxes.push_back({.min = {c.x - PitHalf, box.min.y - PitDepth, c.z - PitHalf},
                            .max = {c.x + PitHalf, box.min.y + Overlap, c.z + PitHalf},
                            .kind = BoxKind::Pit,
                            .style = Style});
    for (const Vec2 way : {Vec2{-1, -1}, Vec2{1, -1}, Vec2{-1, 1}, Vec2{1, 1}}) {
        const float x = c.x + way.x * SkylightOffset, z = c.z + way.y * SkylightOffset;
        const FacilityBox shaft{.min = {x - SkylightHalf, box.max.y - Overlap, z - SkylightHalf},
                                .max = {x + SkylightHalf, box.max.y + SkylightHeight, z + SkylightHalf},
                                .kind = BoxKind::Skylight,
                                .style = Style};
        const bool blocked = std::ranges::any_of(layout.boxes, [&](const FacilityBox& other) {
            return (other.kind == BoxKind::Room || other.kind == BoxKind::Corridor) &&
                   !(other.min == box.min && other.max == box.max) && Overlaps(shaft, other, FromOthers);
        });
        if (!blocked)
            layout.boxes.push_back(shaft);
    }
    for (const Door& door : room.doors) {
        constexpr float Deep = 5, Aside = 1.5f, Below = 0.25f, Above = 1.5f;
        const Vec3 a = OnWall(box, door.side, door.latMin - Aside, door.yMin - Below),
                   b = OnWall(box, door.side, door.latMax + Aside, door.yMax + Above, Deep);
        layout.boxes.push_back({.min = glm::min(a, b), .max = glm::max(a, b), .kind = BoxKind::Clear});
    }
    PlanBalconiesAndDoorways(layout, room, balconySeed);
}

void CathedralBuilder::PlanBalconiesAndDoorways(FacilityLayout& layout, const Room& room, uint32_t seed)
{
    Balconies(layout, room, seed).Plan();
}

} // namespace Korvane::Facility
