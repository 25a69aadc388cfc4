#include "engine/render/AirMap.h"

#include <bit>
#include <utility>

namespace Engine {
namespace {

constexpr int Rows = 256;
constexpr uint16_t NearEnd = 1, FarEnd = 1 << 15;
enum Face : uint8_t { PlusX = 1, MinusX = 2, PlusY = 4, MinusY = 8, PlusZ = 16, MinusZ = 32, AllFaces = 63 };

/// All cells of a row that air joins to the given ones.
uint16_t Spread(uint32_t from, uint32_t air)
{
    uint32_t up = from, down = from, upAir = air, downAir = air;
    for (int step = 1; step < 16; step *= 2) {
        up |= upAir & up << step;
        down |= downAir & down >> step;
        upAir &= upAir << step;
        downAir &= downAir >> step;
    }
    return static_cast<uint16_t>(up | down);
}

/// Fills the air of a block pocket by pocket, a row of cells at a time.
class Pockets {
public:
    explicit Pockets(const ChunkMask& solid)
    {
        for (int row = 0; row < Rows; ++row)
            unseen[row] = static_cast<uint16_t>(~solid[row]);
    }

    /// The faces that one pocket touches, for every pocket that touches any.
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
    uint8_t Fill(int row, uint16_t from)
    {
        uint8_t faces = 0;
        Enter(row, from);
        while (waiting > 0) {
            const int at = stack[--waiting];
            const uint16_t air = std::exchange(fresh[at], uint16_t{0});
            const int y = at & 15, z = at >> 4;
            if (air & NearEnd)
                faces |= MinusX;
            if (air & FarEnd)
                faces |= PlusX;
            y > 0 ? Enter(at - 1, air) : void(faces |= MinusY);
            y < 15 ? Enter(at + 1, air) : void(faces |= PlusY);
            z > 0 ? Enter(at - 16, air) : void(faces |= MinusZ);
            z < 15 ? Enter(at + 16, air) : void(faces |= PlusZ);
        }
        return faces;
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

/// The part of a face that holds all its air, from which of its columns and rows have any.
AirBlock::Opening Around(uint16_t columns, uint16_t rows)
{
    if (!columns)
        return {};
    return {static_cast<uint8_t>(std::countr_zero(columns)), static_cast<uint8_t>(std::countr_zero(rows)),
            static_cast<uint8_t>(std::bit_width(columns)), static_cast<uint8_t>(std::bit_width(rows))};
}

} // namespace

AirBlock AirBlock::Open()
{
    AirBlock block;
    block.ways.fill(AllFaces);
    block.openings.fill({0, 0, 16, 16});
    return block;
}

AirBlock AirBlock::Of(const ChunkMask& solid)
{
    AirBlock block;
    std::array<uint16_t, 6> columns{}, rows{}; // that hold air, for each face
    for (int row = 0; row < Rows; ++row) {
        const uint16_t air = static_cast<uint16_t>(~solid[row]);
        if (!air)
            continue;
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
    for (int face = 0; face < 6; ++face)
        block.openings[face] = Around(columns[face], rows[face]);

    Pockets(solid).Each([&](uint8_t faces) {
        for (int face = 0; face < 6; ++face)
            if (faces >> face & 1)
                block.ways[face] |= faces;
    });
    return block;
}

} // namespace Engine
