#include "game/facility/PropPlan.h"

#include "game/facility/SpaceShape.h"
#include "game/props/FacilityProps.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using namespace FacilityBuilder;

namespace {

constexpr float DoorLane = 6.5f; ///< metres kept clear before every door
constexpr float Long = 36;       ///< rooms from this length on are furnished as halls

Quat Yaw(float degrees) { return AngleAxis(degrees, Up); }
Quat ScreenToward(Vec3 way) { return LookRotation(-way); } ///< of a console, whose front is −z
Vec3 ToLattice(Vec3 p) { return glm::roundEven(p / FacilityProps::Vs) * FacilityProps::Vs; }

/// Furnishes one room. Whatever fits nowhere is left out.
class Furnisher {
public:
    Furnisher(const FacilityLayout& layout, Room& room, SeededStream& dice) : layout(layout), room(room), dice(dice)
    {
        centre.y = room.box.min.y;
        room.props.clear();
    }

    void Plan()
    {
        if (room.machineHall) {
            MachineHall();
            return Pedestals();
        }
        if (room.type == RoomType::Entrance || room.type == RoomType::Reactor)
            return;
        const bool kit = layout.theme >= 0 && HasFactoryKit(), isLong = 2 * axes.half >= Long;
        if (kit && isLong)
            LongFactoryKit();
        OwnProps();
        if (kit && !isLong)
            ShortFactoryKit();
        if (box.min.y > 4 && std::min(size.x, size.z) >= 14)
            Try(PropKind::FuelTank, 0, {0.16f * size.x, 0, 0.16f * size.z}) ||
                Try(PropKind::FuelTank, 1, {-0.16f * size.x, 0, -0.16f * size.z});
        Pedestals();
    }

private:
    // ---- By type of room --------------------------------------------------------------------------------------------

    bool HasFactoryKit() const
    {
        return room.type == RoomType::FuelStorage || room.type == RoomType::ContainmentLab || room.type == RoomType::HvacShaft ||
               room.type == RoomType::EngineRoom;
    }

    void OwnProps()
    {
        switch (room.type) {
        case RoomType::FuelStorage: return Silos();
        case RoomType::ContainmentLab: return Containment();
        case RoomType::HvacShaft: return Turbines();
        case RoomType::EngineRoom: return Engines();
        case RoomType::GiantHall: return GiantHall();
        case RoomType::Cryo: return Cryo();
        case RoomType::ControlRoom: return ControlRoom();
        case RoomType::Lab: return Lab();
        case RoomType::Cargo: return Cargo();
        default: return;
        }
    }

    void Silos()
    {
        const int rows = size.x > 24 ? 3 : 2;
        const float aside = std::min(0.22f * size.z, 5.5f);
        for (int i = 0; i < rows; ++i) {
            const float x = (size.x - 10) * ((static_cast<float>(i) + 0.5f) / static_cast<float>(rows) - 0.5f);
            for (const int other : {0, 1})
                Try(PropKind::FuelTank, (i + other) % 2, {x, 0, other ? aside : -aside},
                    Yaw(45 * static_cast<float>((i + other) % 2)));
        }
    }

    void Containment()
    {
        constexpr float Spacing = 4.8f, Aside = 4.5f;
        const bool alongZ = size.x <= size.z;
        const Quat turn = alongZ ? NoTurn : Yaw(90);
        const Vec3 ahead = turn * Forward, right = turn * Vec3{1, 0, 0};
        const float length = alongZ ? size.z : size.x, width = alongZ ? size.x : size.z;
        for (const float j : {-1.0f, 0.0f, 1.0f})
            if (std::abs(j) * 5.2f <= length / 2 - 4.5f)
                for (const float side : {-Aside, Aside})
                    Try(PropKind::EnergyPedestal, 0, ahead * (Spacing * j) + right * side, turn);
        const float atSide = std::max(width / 2 - 3.6f, 7.4f), atEnd = std::max(length / 2 - 3.8f, 7.2f);
        int consoles = 0;
        for (const Vec3 place : {right * atSide, right * -atSide, ahead * atEnd, ahead * -atEnd})
            if (consoles < 2)
                consoles += Try(PropKind::HoloConsole, 0, place, ScreenToward(-place));
    }

    void Turbines()
    {
        Try(PropKind::HvacBank, 0, Zero);
        Try(PropKind::HvacBank, 0, {-4.5f, 0, 4.5f}, Yaw(90)) || Try(PropKind::HvacBank, 0, {4.5f, 0, -4.5f}, Yaw(90));
    }

    void Engines()
    {
        constexpr int Most = 2;
        const float along = std::min(0.44f * axes.half, 7.0f), across = 2 * axes.lat;
        int drums = 0;
        for (const Vec2 at : {Vec2{-along, -0.18f}, Vec2{along, 0.18f}, Vec2{0, -0.22f}, Vec2{0, 0.22f}, Vec2{0, 0}})
            if (drums < Most)
                drums += Try(PropKind::EngineDrum, 0, At(at.x, at.y * across), lengthwise);
        Try(PropKind::HoloConsole, 0, At(0, 0.28f * across), lengthwise) ||
            Try(PropKind::HoloConsole, 0, At(0, -0.28f * across), lengthwise);
    }

    void GiantHall()
    {
        const float r = HallMeasures(box).radius, middle = HallMeasures::CentreShare * r;
        const auto ring = [&](PropKind kind, float radius, float first) {
            for (int i = 0; i < 4; ++i) {
                const float degrees = first + 90 * static_cast<float>(i), angle = glm::radians(degrees);
                Try(kind, i % 2, Vec3{std::cos(angle), 0, std::sin(angle)} * radius, Yaw(90 - degrees));
            }
        };
        ring(PropKind::HvacBank, r - 4.5f, 30);
        ring(PropKind::FuelTank, r - 9, 62);
        ring(PropKind::HoloConsole, middle + 4.5f, 22);
        if (box.Style() == BoxStyle::HallBrain)
            return ring(PropKind::HoloConsole, middle + 4.5f, 68);
        ring(PropKind::EngineDrum, (r + middle) / 2 - 2, 45);
        ring(PropKind::FuelTank, r - 9, 20);
    }

    /// Machines in rows, on both sides of the hall's middle.
    void MachineHall()
    {
        constexpr PropKind AtWall[] = {PropKind::Conveyor, PropKind::Press, PropKind::Conveyor, PropKind::Vat},
                           Between[] = {PropKind::Vat, PropKind::EngineDrum, PropKind::Gantry, PropKind::Vat};
        const int theme = std::max(layout.theme, 0);
        for (int quarter = 0; quarter < 4; ++quarter) {
            const float side = quarter < 2 ? -1.0f : 1.0f, way = quarter % 2 ? 1.0f : -1.0f;
            int k = quarter / 2;
            for (float t = 6.5f; t <= axes.half - 7; t += 8.75f)
                Try(AtWall[k++ % 4], theme, At(way * t, side * (axes.lat - 5.2f)), lengthwise);
            k = quarter;
            for (float t = 7.5f; t <= axes.half - 9 && axes.lat >= 16; t += 9.5f, ++k) {
                const PropKind kind = Between[k % 4];
                Try(kind, kind == PropKind::EngineDrum ? 0 : theme, At(way * t, side * 0.45f * axes.lat), lengthwise);
            }
        }
    }

    void LongFactoryKit()
    {
        struct Machine {
            PropKind kind;
            float side, along;
        };
        constexpr Machine Line[] = {{PropKind::Conveyor, -1, -11},   {PropKind::Press, -1, -3.5f}, {PropKind::Conveyor, -1, 4.5f},
                                    {PropKind::Conveyor, -1, 13.5f}, {PropKind::Vat, 1, -11},      {PropKind::Vat, 1, -5},
                                    {PropKind::Gantry, 1, 6}};
        for (const Machine& machine : Line)
            for (float aside = axes.lat - 4.4f; aside >= 3.4f; aside -= 1)
                if (Try(machine.kind, layout.theme, At(machine.along, machine.side * aside), lengthwise))
                    break;
    }

    void ShortFactoryKit()
    {
        if (room.type == RoomType::EngineRoom || room.type == RoomType::FuelStorage)
            Try(PropKind::Vat, layout.theme, At(0, axes.lat - 4.6f), lengthwise) ||
                Try(PropKind::Vat, layout.theme, At(0, 4.6f - axes.lat), lengthwise);
    }

    void Cryo()
    {
        const float aside = axes.lat - 3.1f;
        for (float t = 4 - axes.half; t <= axes.half - 4; t += 2.5f)
            for (const float side : {1.0f, -1.0f})
                Put(PropKind::CryoPod, t, side * aside, LookRotation(axes.across * side));
        Put(PropKind::HoloConsole, 3.8f - axes.half, 0, ScreenToward(axes.along));
    }

    void ControlRoom()
    {
        Put(PropKind::StatusWall, axes.half - 3.2f, 0, LookRotation(axes.along));
        for (const float aside : {-7.5f, 7.5f})
            Put(PropKind::StatusWall, axes.half - 3.6f, aside, LookRotation(axes.along));
        for (float t = axes.half - 9; t >= std::max(5 - axes.half, axes.half - 28); t -= 6)
            for (const float aside : {-6.0f, 0.0f, 6.0f})
                Put(PropKind::HoloConsole, t, aside, ScreenToward(-axes.along));
    }

    void Lab()
    {
        const float aside = std::min(axes.lat - 4.5f, 4.25f);
        for (float t = 5 - axes.half; t <= axes.half - 5; t += 4.5f)
            for (const float side : {-aside, aside})
                Put(PropKind::LabBench, t, side, lengthwise);
        for (float t = 6 - axes.half; t <= axes.half - 6; t += 5)
            Put(PropKind::SpecimenTank, t, axes.lat - 3.25f, lengthwise);
        Put(PropKind::HoloConsole, 5 - axes.half, 3.6f - axes.lat, ScreenToward(axes.across));
    }

    void Cargo()
    {
        for (float t = 6 - axes.half; t <= axes.half - 6; t += 7.5f) {
            const bool even = tried % 2 == 0;
            Put(even ? PropKind::Container : PropKind::Crates, t, axes.lat - 4.2f, lengthwise);
            Put(even ? PropKind::Crates : PropKind::Container, t, 4.2f - axes.lat, lengthwise);
        }
        for (const float t : {-axes.half / 2, axes.half / 2})
            Put(PropKind::Crates, t, 0, lengthwise);
    }

    /// One or two energy pedestals to shoot at: on the floor where the room has none, and on a wall or the ceiling.
    void Pedestals()
    {
        const auto signedSize = [&] {
            const float x = dice.Coin() ? size.x : -size.x;
            return Vec2{x, dice.Coin() ? size.z : -size.z};
        };
        const bool any =
            std::ranges::any_of(room.props, [](const PropSpec& prop) { return prop.kind == PropKind::EnergyPedestal; });
        if (!any) {
            const Vec2 s = signedSize();
            for (const Vec2 at : {Vec2{0.3f, 0.28f}, Vec2{-0.3f, 0.28f}, Vec2{0.26f, -0.3f}, Vec2{-0.26f, -0.3f}})
                if (TryMount(centre + Vec3{at.x * s.x, 0, at.y * s.y}, Yaw(45 * static_cast<float>(dice.Below(8)))))
                    break;
        }
        const float y = std::clamp(box.min.y + 0.56f * size.y, box.min.y + 3.5f, std::max(box.max.y - 3, box.min.y + 3.5f));
        const Vec2 s = signedSize();
        const float z = 0.22f * s.y;
        const Quat over = AngleAxis(180, Vec3{1, 0, 0});
        const Vec3 c = centre;
        TryMount({c.x + 0.24f * s.x, box.max.y, c.z + z}, over) ||
            TryMount({c.x - 0.24f * s.x, box.max.y, c.z - z}, Yaw(90) * over) ||
            TryMount({box.min.x, y, c.z + z}, FromTo(Up, {1, 0, 0})) ||
            TryMount({box.max.x, y, c.z - z}, FromTo(Up, {-1, 0, 0})) ||
            TryMount({c.x + 0.22f * s.x, y, box.min.z}, FromTo(Up, Forward)) ||
            TryMount({c.x - 0.22f * s.x, y, box.max.z}, FromTo(Up, -Forward));
    }

    // ---- Placing ----------------------------------------------------------------------------------------------------

    /// From the room's middle, along it and across.
    Vec3 At(float along, float across) const { return axes.along * along + axes.across * across; }

    /// Keeps the middle free. Neighbours differ: each has the next variant.
    void Put(PropKind kind, float along, float across, Quat turn)
    {
        constexpr float Free = 4.5f;
        if (std::max(std::abs(along), std::abs(across)) >= Free)
            Try(kind, tried++, At(along, across), turn);
    }

    bool Try(PropKind kind, int variant, Vec3 fromMiddle, Quat turn = NoTurn)
    {
        constexpr float FromWalls = 2.2f;
        Vec3 place = ToLattice(centre + fromMiddle);
        place.y = box.min.y;
        const Vec3 dims = FacilityProps::DimMeters(kind);
        Vec3 half = glm::abs(turn * Vec3{dims.x, 0, dims.z}) / 2.0f;
        half.y = dims.y / 2;
        const Bounds bounds = Bounds::Around(place + half.y * Up, half);
        for (const int axis : {0, 2})
            if (bounds.min[axis] < box.min[axis] + FromWalls || bounds.max[axis] > box.max[axis] - FromWalls)
                return false;
        return Accept({kind, variant, place, turn, bounds});
    }

    /// An energy pedestal on any surface.
    bool TryMount(Vec3 mount, Quat turn)
    {
        constexpr float Into = 0.12f, FromEdges = 1.8f;
        mount = ToLattice(mount);
        const Vec3 dims = FacilityProps::DimMeters(PropKind::EnergyPedestal), up = turn * Up;
        const Bounds bounds = Bounds::Around(mount + up * (dims.y / 2), glm::abs(turn * dims) / 2.0f);
        if (!glm::all(glm::greaterThanEqual(bounds.min, box.min - Into)) ||
            !glm::all(glm::lessThanEqual(bounds.max, box.max + Into)))
            return false;
        for (const int axis : {0, 2})
            if (std::abs(up[axis]) < 0.5f &&
                (bounds.min[axis] < box.min[axis] + FromEdges || bounds.max[axis] > box.max[axis] - FromEdges))
                return false;
        return Accept({PropKind::EnergyPedestal, 0, mount, turn, bounds});
    }

    bool Accept(const PropSpec& prop)
    {
        if (!InSpace(prop) || InDoorway(prop.bounds) || NearOthers(prop))
            return false;
        room.props.push_back(prop);
        return true;
    }

    /// Most shapes leave the corners of a room's box solid.
    bool InSpace(const PropSpec& prop) const
    {
        if (box.shape == BoxShape::Box)
            return true;
        const float depth = prop.kind == PropKind::EnergyPedestal ? -0.75f : -0.45f;
        const Bounds& b = prop.bounds;
        const float aboveFloor = std::max(0.5f, 0.05f - depth); // on which it may stand
        const float low = std::min(b.max.y - 0.1f, b.min.y + aboveFloor), high = std::max(low, b.max.y - 0.35f);
        const Vec3 middle = b.Centre();
        if (SpaceSdf(middle, box) > depth)
            return false;
        for (const float x : {b.min.x, middle.x, b.max.x})
            for (const float z : {b.min.z, middle.z, b.max.z})
                for (const float y : {low, high})
                    if ((x != middle.x || z != middle.z) && SpaceSdf({x, y, z}, box) > depth)
                        return false;
        return true;
    }

    bool InDoorway(const Bounds& bounds) const
    {
        constexpr float FromDoor = 4.5f, Aside = 0.75f, Below = 0.5f;
        return std::ranges::any_of(room.doors, [&](const Door& door) {
            const Vec3 middle = OnWall(box, door.side, door.Middle(), (door.yMin + door.yMax) / 2);
            Bounds lane;
            lane.Add(OnWall(box, door.side, door.latMin - Aside, door.yMin - Below));
            lane.Add(OnWall(box, door.side, door.latMax + Aside, door.yMax, DoorLane));
            return bounds.SquaredDistance(middle) < FromDoor * FromDoor || lane.Touches(bounds);
        });
    }

    bool NearOthers(const PropSpec& prop) const
    {
        constexpr float FromPillars = 2.5f, FromSeals = 5, Apart = 0.7f, PedestalsApart = 6.5f;
        const Vec3 middle = prop.bounds.Centre(), half = prop.bounds.HalfSize();
        const auto level = [](Vec3 way) { return std::hypot(way.x, way.z); };
        return std::ranges::any_of(
                   room.pillars, [&](Vec3 pillar) { return level(pillar - middle) < std::max(half.x, half.z) + FromPillars; }) ||
               std::ranges::any_of(layout.shortcutSeals,
                                   [&](Vec3 seal) { return prop.bounds.SquaredDistance(seal) < FromSeals * FromSeals; }) ||
               std::ranges::any_of(room.props, [&](const PropSpec& other) {
                   const bool pedestals = prop.kind == PropKind::EnergyPedestal && other.kind == prop.kind;
                   return (pedestals && glm::distance(other.floorPos, prop.floorPos) < PedestalsApart) ||
                          other.bounds.Grown(Apart).Touches(prop.bounds);
               });
    }

    const FacilityLayout& layout;
    Room& room;
    SeededStream& dice;
    const FacilityBox& box = room.box;
    const Vec3 size = box.Size();
    const HallAxes axes{box};
    const Quat lengthwise = axes.along.x > 0.5f ? NoTurn : Yaw(90);
    Vec3 centre = box.Center(); ///< of the floor
    int tried = 0;
};

} // namespace

void FacilityProps::PlanRoomProps(FacilityLayout& layout, SeededStream& dice)
{
    for (Room& room : layout.rooms)
        Furnisher(layout, room, dice).Plan();
}

void FacilityProps::ClearForLock(Room& room, Vec3 key, std::span<const Vec3> pedestalFloors)
{
    constexpr float Free = 3.4f;
    const auto near = [](const PropSpec& prop, Vec3 place) {
        return std::hypot(prop.floorPos.x - place.x, prop.floorPos.z - place.z) < Free;
    };
    std::erase_if(room.props, [&](const PropSpec& prop) {
        return prop.kind == PropKind::EnergyPedestal || near(prop, key) ||
               std::ranges::any_of(pedestalFloors, [&](Vec3 floor) { return near(prop, floor); });
    });
}

void FacilityProps::PopulateRoom(SceneObject& parent, const Room& room, const AlarmLamps& lamps)
{
    for (const PropSpec& prop : room.props)
        BuildProp(parent, prop, &lamps, false);
    Voxels::VoxelWorld::FlushAllDirtyNow();
}

} // namespace Korvane::Facility
