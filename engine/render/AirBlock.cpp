#include "engine/render/AirMap.h"

#include "engine/core/Bits.h"

#include <bit>
#include <utility>

namespace Engine {
namespace {

constexpr int Rows = 256;
constexpr uint16_t NearEnd = 1, FarEnd = 1 << 15;

/// Which columns and rows of a block's faces hold air.
struct Outline {
    std::array<uint16_t, 6> columns{}, rows{};

    void Add(int row, uint16_t air)
    {
        const int y = row & 15, z = row >> 4;
        const auto see = [&](int face, uint16_t column, int at) { columns[face] |= column, rows[face] |= 1 << at; };
        if (air & FarEnd)
            see(0, 1 << y, z);
        if (air & NearEnd)
            see(1, 1 << y, z);
        if (y == 15)
            see(2, air, z);
        if (y == 0)
            see(3, air, z);
        if (z == 15)
            see(4, air, y);
        if (z == 0)
            see(5, air, y);
    }
    AirBlock::Pocket Pocket() const
    {
        AirBlock::Pocket pocket;
        for (int face = 0; face < 6; ++face)
            if (const uint16_t u = columns[face], v = rows[face]; u)
                pocket.openings[face] = {static_cast<uint8_t>(std::countr_zero(u)), static_cast<uint8_t>(std::countr_zero(v)),
                                         static_cast<uint8_t>(std::bit_width(u)), static_cast<uint8_t>(std::bit_width(v))};
        return pocket;
    }
};

/// Fills the air of a block pocket by pocket, a row of cells at a time.
class PocketFinder {
public:
    explicit PocketFinder(const ChunkMask& solid)
    {
        for (int row = 0; row < Rows; ++row)
            unseen[row] = static_cast<uint16_t>(~solid[row]);
    }

    /// For every pocket that touches a face.
    template <class F> void Each(F&& found)
    {
        for (int row = 0; row < Rows; ++row) {
            const int y = row & 15, z = row >> 4;
            const bool border = y == 0 || y == 15 || z == 0 || z == 15;
            const uint16_t ends = border ? 0xFFFF : NearEnd | FarEnd;
            while (const uint16_t left = unseen[row] & ends)
                found(Fill(row, left & -left));
        }
    }

private:
    AirBlock::Pocket Fill(int row, uint16_t from)
    {
        Outline outline;
        Enter(row, from);
        while (waiting > 0) {
            const int at = stack[--waiting];
            const uint16_t air = std::exchange(fresh[at], uint16_t{0});
            outline.Add(at, air);
            const int y = at & 15, z = at >> 4;
            if (y > 0)
                Enter(at - 1, air);
            if (y < 15)
                Enter(at + 1, air);
            if (z > 0)
                Enter(at - 16, air);
            if (z < 15)
                Enter(at + 16, air);
        }
        return outline.Pocket();
    }

    void Enter(int row, uint16_t from)
    {
        from &= unseen[row];
        if (!from)
            return;
        const uint16_t all = Spread(from, unseen[row]);
        unseen[row] &= ~all;
        if (!fresh[row])
            stack[waiting++] = static_cast<uint8_t>(row);
        fresh[row] |= all;
    }

    std::array<uint16_t, Rows> unseen, fresh{};
    std::array<uint8_t, Rows> stack;
    int waiting = 0;
};

} // namespace

AirBlock AirBlock::Open()
{
    AirBlock block;
    block.count = 1;
    block.pockets[0].openings.fill({0, 0, 16, 16});
    return block;
}

AirBlock AirBlock::Of(const ChunkMask& solid)
{
    AirBlock block;
    PocketFinder(solid).Each([&](const Pocket& pocket) {
        if (block.count < MostPockets)
            block.pockets[block.count++] = pocket;
        else
            for (int face = 0; face < 6; ++face)
                block.pockets.back().openings[face].Add(pocket.openings[face]);
    });
    return block;
}

} // namespace Engine
