#include "game/voxels/HiddenAir.h"

#include "engine/core/Bits.h"

#include <utility>

namespace Korvane::Voxels {

HiddenAir::HiddenAir(const VoxelStore::Reader& cells) : dims(cells.Dims()), rows(static_cast<size_t>(dims.y) * dims.z)
{
    std::vector<uint64_t> reached(rows.size());
    for (int z = 0; z < dims.z; ++z)
        for (int y = 0; y < dims.y; ++y) {
            uint64_t& air = rows[y + static_cast<size_t>(z) * dims.y];
            for (int x = 0; x < dims.x; ++x)
                air |= static_cast<uint64_t>(cells(x, y, z) == 0) << x;
            const bool atRim = y == 0 || z == 0 || y == dims.y - 1 || z == dims.z - 1;
            reached[&air - rows.data()] = Spread(atRim ? air : 1 | uint64_t{1} << (dims.x - 1), air);
        }

    const auto visit = [&](int y, int z) {
        const size_t at = y + static_cast<size_t>(z) * dims.y;
        uint64_t beside = reached[at];
        if (y > 0)
            beside |= reached[at - 1];
        if (y < dims.y - 1)
            beside |= reached[at + 1];
        if (z > 0)
            beside |= reached[at - dims.y];
        if (z < dims.z - 1)
            beside |= reached[at + dims.y];
        beside &= rows[at];
        return beside != reached[at] && std::exchange(reached[at], Spread(beside, rows[at])) != reached[at];
    };
    for (bool more = true; more;) { // to and fro: most bodies are done after two or three rounds
        more = false;
        for (int z = 0; z < dims.z; ++z)
            for (int y = 0; y < dims.y; ++y)
                more |= visit(y, z);
        for (int z = dims.z - 1; more && z >= 0; --z)
            for (int y = dims.y - 1; y >= 0; --y)
                visit(y, z);
    }
    for (size_t i = 0; i < rows.size(); ++i)
        rows[i] &= ~reached[i];
}

bool HiddenAir::IsSameIn(const HiddenAir& other, Int3 min, Int3 end) const
{
    min = glm::max(min, Int3{0});
    end = glm::min(end, dims);
    const uint64_t columns = ~0ull << min.x & ~0ull >> (MostCells - end.x);
    for (int z = min.z; z < end.z; ++z)
        for (int y = min.y; y < end.y; ++y)
            if ((Row(y, z) ^ other.Row(y, z)) & columns)
                return false;
    return true;
}

} // namespace Korvane::Voxels
