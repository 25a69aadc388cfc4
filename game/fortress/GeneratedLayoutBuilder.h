#pragma once
#include "game/common/SeededStream.h"
#include "game/fortress/GeneratedLayout.h"
#include "game/fortress/LevelPieces.h"
#include "game/fortress/PlanGrid.h"

#include <optional>
#include <span>

namespace Korvane::Facility::GeneratedLayout {

/// The space of a room, around the middles of its cells.
FacilityBox SpaceOver(const GenRoom& room, float halfX, float halfZ, float height, BoxStyle style, BoxShape shape);
/// How deep a doorway must reach into a room until all of it stands in the open; none where walls are too thick.
std::optional<float> Penetration(const FacilityBox& room, int side, float lateral, float floor, float half);

/// One attempt at a level. First comes the main way from the entrance to the CPU chamber, then what is locked, hidden and joined
/// around it. All dice are thrown in a fixed order, so that a seed always gives the same level.
class Builder {
public:
    Builder(int seed, int sector, uint32_t diceSeed, bool squareHall);

    std::optional<GenLevel> Try();

private:
    /// A way out of a room: through which wall of which of its cells.
    struct Way {
        Int3 cell;
        int side;
        Int3 Next() const { return cell + Sideways[side]; }
    };
    /// Two neighbouring rooms that could be joined.
    struct Gap {
        int a, b;
        Way way; ///< from `a` to `b`
    };
    /// The opening of a passage, in metres.
    struct Opening {
        float lateral, half, bottom, top;
    };

    // Rooms and passages
    int Add(GenRoom room);
    int AddRoom(Int3 cell, GenRole role, float tallChance, float wideChance);
    LevelPieces::Fit Spread(GenRoom& room, float tallChance, float wideChance);
    void GrowByAStorey(GenRoom& room);
    void Shape(GenRoom& room, LevelPieces::Fit fit);
    void TakeBackLastRoom();
    bool Connect(int a, int b, Way way, bool secret = false);
    GenLink& Join(int a, int b, int side, const Opening& opening, float endA, float endB);
    bool GiantOpens(int room, Way way) const;

    // The main way
    std::optional<Setback> WalkMainWay();
    std::vector<Way> WaysOn(int room, bool nearEnd) const;
    int Appeal(int room, Way way) const;
    int AddHall(Int3 corner, Int3 opposite, FacilityBuilder::RoomType type, BoxStyle style, BoxShape shape);
    int AddGiant(Way way);
    int AddEngineHall(Int3 cell);
    int AddPathRoom(Int3 cell, int step, int shortest);
    std::vector<Int3> CellsBeforeCpu(int room) const;
    void AddCathedral(int last, int column);
    void StraightPassage(int a, int b, int column);

    // What lies around it
    bool PlaceKeys();
    int AddSideRoom(std::span<const int> hosts, GenRole role, float tallChance, bool secret = false);
    void Bridges();
    bool AddBridge();
    void PlaceExtras();
    void AddLoops();
    void SecondWays();
    void PlaceBulkhead();
    void Measure();
    GenLink& PathLink(int from);
    std::span<const int> PathRooms() const; ///< without the entrance and the CPU chamber
    int Neighbour(int room, Way way) const; ///< one that could be joined to it, or none
    bool Joined(Way way) const;

    template <class T> T TakeAny(std::vector<T>& options)
    {
        const auto taken = options.begin() + dice.Below(static_cast<int>(options.size()));
        const T option = *taken;
        options.erase(taken);
        return option;
    }

    SeededStream dice;
    LevelIdea idea;
    BoxStyle hallStyle;
    bool squareHall; ///< whether the engine hall may be as wide as long
    GenLevel plan;
    PlanGrid grid;
    std::optional<BoxShape> lastShape;
    std::set<int> usedPieces;
};

} // namespace Korvane::Facility::GeneratedLayout
