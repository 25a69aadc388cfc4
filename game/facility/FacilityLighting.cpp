#include "game/facility/FacilityLighting.h"

#include "engine/render/Light.h"
#include "game/building/BuildingKit.h"
#include "game/facility/SpaceShape.h"
#include "game/lamps/FacilityLight.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {
namespace {

using FacilityBuilder::FacilityLayout, FacilityBuilder::OnWall, FacilityBuilder::Outward, FacilityBuilder::Room,
    FacilityBuilder::RoomType;
using Voxels::VoxelType, Voxels::VoxelWorld;

constexpr float Lattice = 8;   ///< metres between the places for ceiling lamps
constexpr float TallRoom = 12; ///< above this height, walls have lamps too

constexpr Color Cool{0.84f, 0.92f, 1, 1}, Warm{1, 0.72f, 0.36f, 1}, Copper{1, 0.5f, 0.16f, 1}, Emerald{0.32f, 0.96f, 0.72f, 1},
    Teal{0.28f, 0.86f, 0.94f, 1}, GlacialBlue{0.56f, 0.88f, 1, 1}, GlacialMint{0.32f, 0.94f, 0.9f, 1},
    Ivory{0.95f, 0.9f, 0.84f, 1}, AbyssGold{1, 0.68f, 0.24f, 1}, AbyssEmber{1, 0.42f, 0.14f, 1};

struct PlanetColors {
    Color main, second, third;
};
constexpr PlanetColors Planets[] = {{Cool, Warm, Copper}, {GlacialBlue, GlacialMint, Emerald}, {Ivory, AbyssGold, AbyssEmber}};

struct Shine {
    float intensity, range;

    static Shine Emergency(float intensity, float range)
    {
        return {FacilityEmergency::LampPower * intensity, FacilityEmergency::LampReach * range};
    }
};

Light& Add(SceneObject& parent, VoxelWorld* shell, Vec3 anchor, Vec3 position, Color color, Shine shine,
           Vec3 searchExtents = FacilityLight::DefaultHalfExtents)
{
    Light& lamp = Building::AddLight(parent, "Facility Light", position, color, shine.intensity, shine.range);
    if (shell)
        lamp.Object().Add<FacilityLight>().Bind(*shell, anchor, searchExtents);
    return lamp;
}

/// Calls `place(column, row, where)` for every `step`th column and row of a ceiling's lattice.
template <class F> void EachCeilingPlace(const FacilityBox& box, int step, F&& place)
{
    const Int3 count(glm::max(glm::floor(box.Size() / Lattice), 1.0f));
    for (int i = 0; i < count.x; i += step)
        for (int j = 0; j < count.z; j += step)
            place(i, j,
                  Vec3{box.min.x + (static_cast<float>(i) + 0.5f) * Lattice, box.max.y,
                       box.min.z + (static_cast<float>(j) + 0.5f) * Lattice});
}

/// Calls `place(where)` along a corridor's middle, at its ceiling.
template <class F> void EachCorridorPlace(const FacilityBox& corridor, float spacing, F&& place)
{
    constexpr float First = 3, BeforeEnd = 1;
    Vec3 where = corridor.Center();
    where.y = corridor.max.y;
    for (float along = First; along < corridor.Size()[corridor.axis] - BeforeEnd; along += spacing) {
        where[corridor.axis] = corridor.min[corridor.axis] + along;
        place(where);
    }
}

bool InDoor(const Room& room, int side, float lateral, float y)
{
    constexpr float Margin = 1;
    return std::ranges::any_of(room.doors, [&](const FacilityBuilder::Door& door) {
        return door.side == side && lateral > door.latMin - Margin && lateral < door.latMax + Margin && y > door.yMin - Margin &&
               y < door.yMax + Margin;
    });
}

class Electrician {
public:
    Electrician(SceneObject& root, VoxelWorld& shell, const FacilityLayout& layout)
        : shell(shell), layout(layout), group(SceneObject::Create("Facility Lights", root))
    {
    }

    AlarmLamps lamps;

    void LightAll(const PlanetColors& colors)
    {
        for (size_t i = 0; i < layout.rooms.size(); ++i)
            if (const Room& room = layout.rooms[i]; IsLit(room) && room.type != RoomType::GiantHall)
                LightRoom(room, ContentOf(i), colors);
        for (size_t i = 0; i < layout.corridors.size(); ++i)
            LightCorridor(layout.corridors[i], CorridorContent(i), colors);
        lamps.Add(Add(group, nullptr, Zero, Entry(), colors.main, {4.5f, 18}));
    }

    void LightEmergency()
    {
        for (size_t i = 0; i < layout.rooms.size(); ++i)
            if (IsLit(layout.rooms[i]))
                EmergencyRoom(layout.rooms[i], ContentOf(i));
        for (size_t i = 0; i < layout.corridors.size(); ++i) {
            const Vec3 across = layout.corridors[i].axis == 0 ? Vec3{0, 0, 1} : Vec3{1, 0, 0};
            EachCorridorPlace(layout.corridors[i], 12, [&](Vec3 place) {
                AddLamp(CorridorContent(i), place + Down, Up, across, Shine::Emergency(3.8f, 11));
            });
        }
        shell.RebuildDirtyNow();
        Light& entry = Add(group, nullptr, Zero, Entry(), FacilityEmergency::LampColor, Shine::Emergency(1.6f, 14));
        entry.Object().Add<FacilityLight>().Pulse();
        lamps.Add(entry);
    }

private:
    static bool IsLit(const Room& room) { return room.box.Style() != BoxStyle::Cathedral; } // a cathedral lights itself
    Vec3 Entry() const { return {0, (layout.rooms.empty() ? 0 : layout.rooms[0].box.max.y) - 2, -4}; }

    /// Lamps sleep and wake with their room.
    SceneObject& ContentOf(size_t room) const
    {
        const auto* sector = room < layout.rooms.size() ? layout.rooms[room].sector : nullptr;
        return sector && sector->contentRoot ? *sector->contentRoot : group;
    }
    /// The lamps of a corridor sleep and wake with the last room to which it leads.
    SceneObject& CorridorContent(size_t corridor) const
    {
        constexpr float Gap = 0.5f;
        for (size_t i = layout.rooms.size(); corridor > 0 && i-- > 0;)
            if (FacilityBuilder::Overlaps(layout.corridors[corridor], layout.rooms[i].box, Gap))
                return ContentOf(i);
        return group;
    }

    void LightRoom(const Room& room, SceneObject& parent, const PlanetColors& colors)
    {
        constexpr float InCeiling = 0.125f, InWall = 0.125f, WallSpacing = 8;
        const bool entrance = room.type == RoomType::Entrance, engines = room.type == RoomType::EngineRoom;
        const Color ceiling = engines ? colors.second : colors.main, walls = room.type == RoomType::FuelStorage ? Emerald
                                                                             : room.type == RoomType::HvacShaft ? Teal
                                                                             : engines                          ? colors.third
                                                                                                                : colors.main;
        EachCeilingPlace(room.box, entrance ? 1 : 2, [&](int, int, Vec3 place) {
            const Vec3 anchor = place + Up * InCeiling;
            lamps.Add(Add(parent, &shell, anchor, anchor + Down * 1.1f, ceiling, entrance ? Shine{6.5f, 16} : Shine{9.5f, 24}));
        });
        if (room.box.Size().y <= TallRoom)
            return;
        for (float y = room.box.min.y + 5.125f; y < room.box.max.y - 2; y += WallSpacing)
            for (int side = 0; side < 4; ++side) {
                const float middle = room.box.Center()[FacilityBuilder::LateralAxis(side)];
                const Vec3 anchor = OnWall(room.box, side, middle, y, -InWall);
                if (!InDoor(room, side, middle, y))
                    lamps.Add(Add(parent, &shell, anchor, anchor - 1.4f * Outward(side), walls, {4.2f, 11}));
            }
    }

    void LightCorridor(const FacilityBox& corridor, SceneObject& parent, const PlanetColors& colors)
    {
        constexpr float Spacing = 6;
        Vec3 bothWalls{6, 1.8f, 6};
        bothWalls[corridor.axis] = 1.6f;
        EachCorridorPlace(corridor, Spacing, [&](Vec3 place) {
            const Vec3 anchor = place + Up * 0.125f, low{place.x, corridor.min.y + 1.6f, place.z};
            lamps.Add(Add(parent, &shell, anchor, anchor + Down, colors.main, {6.2f, 16}));
            lamps.Add(Add(parent, &shell, low, low, colors.third, {3.4f, 9.5f}, bothWalls));
        });
    }

    void EmergencyRoom(const Room& room, SceneObject& parent)
    {
        constexpr float BeforeWall = 1.2f, LongRoom = 34, FirstInWall = 7, WallSpacing = 14, WallEnd = 5, WallHeight = 4.5f,
                        BelowCeiling = 2;
        const FacilityBox& box = room.box;
        const auto onWall = [&](int side, float lateral, float y, Shine shine) {
            Vec3 along{0};
            along[FacilityBuilder::LateralAxis(side)] = 1;
            AddLamp(parent, OnWall(box, side, lateral, y, BeforeWall), Outward(side), along, shine);
        };
        for (const auto& door : room.doors)
            onWall(door.side, door.Middle(), room.LampHeight(door), Shine::Emergency(3.2f, 11));
        if (room.type == RoomType::GiantHall)
            return;
        const Vec3 size = box.Size();
        if (size.y > TallRoom || std::max(size.x, size.z) > LongRoom)
            for (int side = 0; side < 4; ++side) {
                const int axis = FacilityBuilder::LateralAxis(side);
                for (float y = box.min.y + WallHeight; y < box.max.y - BelowCeiling; y += WallSpacing)
                    for (float lateral = box.min[axis] + FirstInWall; lateral < box.max[axis] - WallEnd; lateral += WallSpacing)
                        if (!InDoor(room, side, lateral, y))
                            onWall(side, lateral, y, Shine::Emergency(3.2f, 12));
            }
        EachCeilingPlace(box, 2, [&](int column, int row, Vec3 place) {
            if ((column + row) % 4 == 0)
                AddLamp(parent, place + Down * 1.1f, Up, Vec3{1, 0, 0}, Shine::Emergency(5.5f, 18));
        });
    }

    /// On the first wall that way. Most shapes leave the corners of a room's box solid: there it hangs further in.
    void AddLamp(SceneObject& parent, Vec3 from, Vec3 way, Vec3 along, Shine shine)
    {
        constexpr float Reach = 6;
        const float step = shell.VoxelSize();
        for (float back = 0; shell.ContainsSolidAtWorld(from); from -= step * way, back += step)
            if (back > Reach)
                return;
        for (float far = step / 2; far <= Reach; far += step)
            if (const Vec3 wall = from + far * way; shell.ContainsSolidAtWorld(wall)) {
                lamps.Add(
                    FacilityLighting::WallLamp(parent, shell, wall, -way, along, shine.intensity * Depth(from), shine.range));
                return;
            }
    }

    /// The deeper into the facility, the darker.
    float Depth(Vec3 p) const
    {
        constexpr float Deepest = 0.5f, From = 6, Over = 55;
        return Deepest + (1 - Deepest) * Clamp01((std::max(BoxSdf(p, deepEnd), 0.0f) - From) / Over);
    }

    FacilityBox DeepEnd() const
    {
        for (const Room& room : layout.rooms)
            if (!IsLit(room))
                return room.box;
        const Vec3 end = layout.route.empty() ? Zero : layout.route.back();
        return {.min = end, .max = end};
    }

    VoxelWorld& shell;
    const FacilityLayout& layout;
    SceneObject& group;
    const FacilityBox deepEnd = DeepEnd();
};

/// One lamp in three stutters: the same ones whenever the level is built.
VoxelType LampAt(Vec3 p)
{
    constexpr uint32_t X = 1283419601, Y = 1210229737, Z = 2864955997, Salt = 3525118277;
    const Int3 half(glm::floor(2.0f * p));
    const uint32_t hash =
        static_cast<uint32_t>(half.x) * X + static_cast<uint32_t>(half.y) * Y + static_cast<uint32_t>(half.z) * Z + Salt;
    return hash % 3 == 0 ? VoxelType::FaultyLamp : VoxelType::EmergencyLamp;
}

} // namespace

Light& FacilityLighting::WallLamp(SceneObject& parent, VoxelWorld& world, Vec3 surface, Vec3 outward, Vec3 along, float intensity,
                                  float range)
{
    constexpr int HalfStrip = 2;
    constexpr float BeforeWall = 0.9f;
    const VoxelType type = LampAt(surface);
    for (int k = -HalfStrip; k <= HalfStrip; ++k) {
        const Int3 cell = world.WorldToVoxel(surface + along * (static_cast<float>(k) * world.VoxelSize()));
        if (world.Get(cell) != VoxelType::Air)
            world.Repaint(cell, type);
    }
    return Add(parent, &world, surface, surface + BeforeWall * outward, FacilityEmergency::LampColor, {intensity, range});
}

AlarmLamps FacilityLighting::Place(SceneObject& root, VoxelWorld& shell, const FacilityLayout& layout, int planet)
{
    Electrician electrician(root, shell, layout);
    if (FacilityEmergency::Active())
        electrician.LightEmergency();
    else
        electrician.LightAll(Planets[std::clamp(planet, 1, 3) - 1]);
    return electrician.lamps;
}

} // namespace Korvane::Facility
