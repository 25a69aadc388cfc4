/*
 * Spreads every solid cell to its 26 neighbours by combining bit rows along x, then y, then z, so
 * that `At` needs to read only one bit.
 */
#include "engine/physics/CellsNearby.h"

namespace Engine {

CellsNearby::CellsNearby(const SolidityGrid& grid, Int3 min, Int3 max)
    : corner(glm::max(min, Int3{-1})),
      size(glm::max(glm::min(max, grid.Cells()) - corner + 1, Int3{0})), // beyond, nothing is solid
      tooLarge(glm::any(glm::greaterThan(size, Int3{Most})))
{
    // `rows` stays unset here; `At` answers without reading it.
    if (tooLarge || glm::any(glm::equal(size, Int3{0})))
        return;
    std::array<std::array<uint32_t, Most + 2>, Most + 2> wide; // one cell more on each side, spread along x and y
    const int firstX = corner.x - 1, lastChunk = (corner.x + size.x) >> 4;
    for (int z = 0; z < size.z + 2; ++z) {
        std::array<uint32_t, Most + 2> spread;
        for (int y = 0; y < size.y + 2; ++y) {
            uint32_t row = 0;
            for (int chunk = firstX >> 4; chunk <= lastChunk; ++chunk) {
                const uint64_t cells = grid.Row(chunk, corner.y + y - 1, corner.z + z - 1);
                // Brings cell `firstX` to bit 0. Lifting by 32 first lets one shift go either way:
                // with firstX 14, chunk 0 moves down by 14 and chunk 1 up by 2.
                row |= static_cast<uint32_t>((cells << 32) >> (firstX - chunk * 16 + 32));
            }
            spread[y] = row | row >> 1 | row >> 2;
        }
        for (int y = 0; y < size.y; ++y)
            wide[z][y] = spread[y] | spread[y + 1] | spread[y + 2];
    }
    for (int z = 0; z < size.z; ++z)
        for (int y = 0; y < size.y; ++y)
            rows[z][y] = wide[z][y] | wide[z + 1][y] | wide[z + 2][y];
}

} // namespace Engine
