#pragma once
#include "game/facility/FacilityBox.h"
#include "game/props/PropSpec.h"
#include "game/sectors/SectorManager.h"

#include <cstdint>
#include <vector>

/// The plan of a facility: rooms joined by corridors, the boxes that the shell is carved from, and what later steps put into it.
namespace Korvane::Facility::FacilityBuilder {

inline constexpr float VoxelSize = 0.25f;
inline float ToLattice(float x) { return std::nearbyint(x / VoxelSize) * VoxelSize; }

enum class RoomType : int {
    Entrance,
    FuelStorage,
    ContainmentLab,
    HvacShaft,
    EngineRoom,
    Reactor, ///< holds the level's objective
    GiantHall,
    Lab,
    ControlRoom,
    Cryo,
    Cargo
};
const char* NameOf(RoomType type);

// A room's walls, by where they face.
inline constexpr int East = 0, West = 1, North = 2, South = 3; // +x, −x, +z, −z
constexpr int SideAxis(int side) { return side < 2 ? 0 : 2; }
constexpr int SideSign(int side) { return side % 2 == 0 ? 1 : -1; }
constexpr int Opposite(int side) { return side ^ 1; }
constexpr int LateralAxis(int side) { return 2 - SideAxis(side); } ///< along the wall
inline Vec3 Outward(int side)
{
    Vec3 way{0};
    way[SideAxis(side)] = static_cast<float>(SideSign(side));
    return way;
}
/// A place before a wall of a box, `inward` metres off it.
inline Vec3 OnWall(const FacilityBox& box, int side, float lateral, float y, float inward = 0)
{
    Vec3 place{0, y, 0};
    place[SideAxis(side)] =
        (SideSign(side) > 0 ? box.max : box.min)[SideAxis(side)] - static_cast<float>(SideSign(side)) * inward;
    place[LateralAxis(side)] = lateral;
    return place;
}

/// An opening in a wall: from where to where along it, and how high.
struct Door {
    int side = 0;
    float latMin = 0, latMax = 0, yMin = 0, yMax = 0;

    float Middle() const { return (latMin + latMax) / 2; }
};

struct Room {
    RoomType type = RoomType::Entrance;
    FacilityBox box;
    std::vector<Door> doors;
    Vec3 entry{0}, exit{0}; ///< on its walls, 1 m above the floor of the corridors of the main way
    bool hasEntry = false, hasExit = false;
    std::vector<Vec3> pillars; ///< props keep clear of them
    std::vector<PropSpec> props;
    Sandbox::SectorManager::Sector* sector = nullptr; ///< lives as long as the level
    bool machineHall = false;

    /// How high the lamp over the middle of a door hangs.
    float LampHeight(const Door& door) const { return std::min(door.yMax + 0.625f, box.max.y - 0.5f); }
};

struct PlannedCatwalk {
    Vec3 start{0}, dir{0}; ///< `dir`: level, of unit length
    float length = 0, width = 0;
    int buriedStart = 0, buriedEnd = 0;         ///< cells by which it runs on into the wall
    Vec3 openWallSide{0};                       ///< toward the wall it runs along; zero: none
    float cornerGapStart = 0, cornerGapEnd = 0; ///< metres without a railing
};

struct PlannedBalcony {
    int side = 0;
    float lat = 0, halfW = 0, yTop = 0, reach = 0, stairDir = 0;
    bool hasStair = false, isDoorLanding = false;
};

struct FacilityLayout {
    int seed = 0, attempts = 0;
    int theme = -1; ///< biome of a generated one: 0 foundry, 1 gardens, 2 lava; −1: none
    std::vector<Room> rooms;
    std::vector<FacilityBox> corridors;
    std::vector<FacilityBox> boxes; ///< all that is carved, in order: rooms, corridors, features
    std::vector<Vec3> route;        ///< from the start to the core
    std::vector<Vec3> drones;       ///< where enemies were placed
    int movedFromStart = 0;
    std::vector<PlannedCatwalk> plannedCatwalks;
    std::vector<PlannedBalcony> plannedBalconies;

    bool hasBulkhead = false, hasGrate = false, hasShortcut = false, hasReactor = false;
    Vec3 bulkheadCenter{0}, bulkheadAxis{0}, grateCenter{0}, grateAxis{0};
    Vec3 shortcutFrom{0}, shortcutTo{0}; ///< 5 m beyond each end
    std::vector<Vec3> shortcutSeals;
    bool shortcutDuct = false;
    float shortcutLength = 0;
    Vec3 reactor{0}, portal{0};

    int beacons = 0, pillars = 0, catwalks = 0, lights = 0, guards = 0;
    float pathLength = 0;
    Int3 dims{0};   ///< of the shell, in cells
    Vec3 origin{0}; ///< its lowest corner
    int64_t VoxelCount() const { return static_cast<int64_t>(dims.x) * dims.y * dims.z; }

    /// Bars a corridor with a slab of that kind, bulkhead or grate. Returns its middle.
    Vec3 AddSlab(const FacilityBox& corridor, Vec3 at, float thickness, BoxKind kind);
    /// Once all boxes are there: the shell's size and place, with a margin all around.
    void Measure();
};

/// Whether two boxes come closer than `margin`.
bool Overlaps(const FacilityBox& a, const FacilityBox& b, float margin);

} // namespace Korvane::Facility::FacilityBuilder
