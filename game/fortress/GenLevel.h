#pragma once
#include "game/facility/FacilityLayout.h"

#include <vector>

/// A generated facility as a graph of rooms and passages, planned before a single cell is carved.
namespace Korvane::Facility {

/// The purpose of a room in the level.
enum class GenRole : int {
    Entrance,
    Path,
    Key,    ///< holds a keycard
    Cache,  ///< off the main way
    Secret, ///< behind a sealed duct
    Cpu,    ///< the end of the main way
    Exit
};

struct GenRoom {
    GenRole role = GenRole::Path;
    FacilityBuilder::RoomType type = FacilityBuilder::RoomType::Entrance;
    FacilityBox box;
    std::vector<FacilityBuilder::Door> doors; ///< one for each passage, in the order they were made
    int key = 0;                              ///< of a `Key` room: the `KeycardColor` of its card
    int segment = 0;                          ///< how many locks of the main way lie before it
    Int3 cellMin{0}, cellMax{0};              ///< of the planner's grid, both included: column, storey, row
    int piece = -1;                           ///< the room piece it was shaped after
};

struct GenLink {
    int a = 0, b = 0; ///< rooms; on the main way `a` comes first
    FacilityBox corridor;
    int lockColour = -1; ///< the `KeycardColor` that opens it; −1: none
    bool secret = false; ///< a duct behind `seal`
    bool loop = false, bulkhead = false, grate = false;
    Vec3 doorCenter{0};
    float doorWidth = 0, doorHeight = 0;
    FacilityBox seal;

    int Axis() const { return corridor.axis; }
};

enum class LevelTheme : int { Foundry, Gardens, Lava };

/// The idea behind a level's ground plan.
enum class LevelIdea : int {
    Loops,    ///< winds back along itself, with many ways across
    Wings,    ///< rooms to both sides of a spine
    Deepening ///< the rooms grow on the way
};

struct GenLevel {
    int seed = 0, sector = 0, attempts = 0;
    std::vector<GenRoom> rooms;
    std::vector<GenLink> links;
    std::vector<int> path;                          ///< from the entrance to the CPU chamber
    int cpu = -1, exit = -1, hall = -1, giant = -1; ///< rooms; `hall`, the engine hall, may be missing
    int theme = 0;                                  ///< a `LevelTheme`
    int idea = 0;                                   ///< a `LevelIdea`
    Vec3 origin{0};                                 ///< of the shell
    Int3 dims{0};
    int64_t VoxelCount() const { return static_cast<int64_t>(dims.x) * dims.y * dims.z; }
};

} // namespace Korvane::Facility
