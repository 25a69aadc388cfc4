#pragma once
#include "engine/physics/SolidityGrid.h"

#include <array>

namespace Engine {

/// Which cells of a small box are solid or have a solid neighbour, corners included. Most balls of a loose piece touch nothing,
/// and this tells so with one lookup instead of one for each neighbour.
class CellsNearby {
public:
    /// From `min` to `max`, both included. In a box that is too large every cell counts.
    CellsNearby(const SolidityGrid& grid, Int3 min, Int3 max);
    bool At(Int3 cell) const
    {
        const Int3 within = cell - corner;
        return tooLarge ||
               (static_cast<unsigned>(within.x) < static_cast<unsigned>(size.x) &&
                static_cast<unsigned>(within.y) < static_cast<unsigned>(size.y) &&
                static_cast<unsigned>(within.z) < static_cast<unsigned>(size.z) && rows[within.z][within.y] >> within.x & 1);
    }

private:
    static constexpr int Most = 30; ///< so that a row and its two neighbours fit into 32 bits

    Int3 corner, size;
    bool tooLarge;
    std::array<std::array<uint32_t, Most>, Most> rows; ///< by z and y, a bit for each x
};

} // namespace Engine
