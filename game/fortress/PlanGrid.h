#pragma once
#include "game/common/Korvane.h"
#include "game/facility/FacilityLayout.h"
#include "game/fortress/GenLevel.h"

#include <array>

namespace Korvane::Facility::GeneratedLayout {

/// The four ways to a neighbouring cell, by the number of the wall they lead through.
inline constexpr Int3 Sideways[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}};
using FacilityBuilder::East, FacilityBuilder::West, FacilityBuilder::North, FacilityBuilder::South;

/// The coarse grid that levels are planned on, and which room has which cell: x counts columns, y storeys, z rows. The entrance
/// has row 0, and the CPU chamber lies beyond the last row.
class PlanGrid {
public:
    static constexpr float Pitch = 32, Storey = 14; ///< metres from cell to cell
    static constexpr int Columns = 2 /* to either side */, Rows = 6, TopStorey = 2;
    static constexpr int Nobody = -1;

    /// The middle of a cell's floor.
    static Vec3 Floor(Int3 cell) { return Vec3(cell) * Vec3{Pitch, Storey, Pitch} - Vec3{0, 0, 2}; }

    PlanGrid() { owners.fill(Nobody); }

    int RoomAt(Int3 cell) const { return Inside(cell) ? std::max(owners[Index(cell)], Nobody) : Nobody; }
    bool Free(Int3 cell) const { return Inside(cell) && cell.z > 0 && owners[Index(cell)] == Nobody; }
    void Take(Int3 cell, int room) { Set(cell, room); }
    void KeepEmpty(Int3 cell) { Set(cell, Kept); }
    void Release(Int3 cell) ///< with what is kept empty above it
    {
        Set(cell, Nobody);
        if (const Int3 above = cell + Int3{0, 1, 0}; Inside(above) && owners[Index(above)] == Kept)
            Set(above, Nobody);
    }

private:
    static constexpr int Kept = -2;

    void Set(Int3 cell, int owner)
    {
        if (Inside(cell))
            owners[Index(cell)] = owner;
    }

    static bool Inside(Int3 cell)
    {
        return std::abs(cell.x) <= Columns && cell.y >= 0 && cell.y <= TopStorey && cell.z >= 0 && cell.z <= Rows;
    }
    static size_t Index(Int3 cell)
    {
        return static_cast<size_t>(((cell.x + Columns) * (TopStorey + 1) + cell.y) * (Rows + 1) + cell.z);
    }

    std::array<int, (2 * Columns + 1) * (TopStorey + 1) * (Rows + 1)> owners;
};

/// The cells of a room, row by row.
std::vector<Int3> Cells(const GenRoom& room);

} // namespace Korvane::Facility::GeneratedLayout
