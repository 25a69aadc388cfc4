#pragma once
#include "game/fortress/FacilitySite.h"
#include "game/fortress/GenLevel.h"
#include "game/fortress/LevelPieces.h"
#include "game/fortress/RoomSite.h"

#include <array>

namespace Korvane::Facility {

/// Fills a generated facility for play: locks and their keycards, enemies, loot and hazards, each room according to its role and
/// to how far along the main way it lies.
class FacilityFurnisher {
public:
    /// `toughness`: 0 to 3, of the planet, on top of the sector's.
    FacilityFurnisher(FacilitySite& level, const GenLevel& plan, int toughness, SeededStream& dice)
        : level(level), plan(plan), toughness(toughness), dice(dice)
    {
    }

    void PlaceLocks(); ///< first of all: takes furniture away where keycards are caged
    void FurnishRooms();
    void GuardCpu();

private:
    using Tier = RoomSite::Tier;
    /// Where on the main way a room lies; below 0: off it.
    struct Stage {
        int index, half, last;
        bool IsFirst() const { return index == 1; }
        bool IsMiddle() const { return index == half + 1; }
        bool IsLast() const { return index == last; }
    };

    std::string LevelId() const { return fmt::format("gen{}_s{}", plan.seed, plan.sector); }
    Stage StageOf(int room) const;
    Tier Pick(); ///< an enemy fit for the level
    int Toughness() const { return std::max(toughness, plan.sector); }
    void AddArmory(const RoomSite& site, Vec3 at, int rack);

    void PlaceKeycard(const GenRoom& room, int index);
    void FurnishRoom(int index);
    void FurnishCache(const RoomSite& site);
    void FurnishSecret(const RoomSite& site);
    void FurnishKeyRoom(const RoomSite& site, const GenRoom& room);
    void FurnishPath(const RoomSite& site, const GenRoom& room, Stage stage);
    int FurnishSpots(const RoomSite& site, const GenRoom& room, Stage stage, int quota, bool& cabled);
    bool AddPress(const RoomSite& site, const GenRoom& room, Stage stage);
    void FurnishGiantHall(const RoomSite& site);
    void FurnishMachineHall(const RoomSite& site);

    FacilitySite& level;
    const GenLevel& plan;
    const int toughness;
    SeededStream& dice;
    std::array<Vec3, 3> keys{Zero, Zero, Zero}; ///< where each colour's keycard lies
    int spawnerSpots = 0, presses = 0, secrets = 0;
};

} // namespace Korvane::Facility
