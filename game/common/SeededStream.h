#pragma once
#include "game/common/Korvane.h"

#include <bit>
#include <cstdint>

namespace Korvane {

/// Dice for the planners of levels: xorshift32, so that a seed means the same level on every machine and for every peer. Every
/// throw shapes a level: don't change the generator, and draw in a fixed order.
class SeededStream {
public:
    explicit SeededStream(uint32_t seed) : state(seed | 1) { Draw(); }

    uint32_t Draw()
    {
        const uint32_t drawn = state;
        state ^= state << 13;
        state ^= state >> 17;
        state ^= state << 5;
        return drawn;
    }
    float Fraction() { return FractionOf(Draw()); } ///< 0 up to, not including, 1
    static float FractionOf(uint32_t drawn) { return std::bit_cast<float>(0x3F800000u | drawn >> 9) - 1; }
    float Range(float from, float to) { return from + (to - from) * Fraction(); }
    int Below(int count) { return static_cast<int>(static_cast<uint64_t>(Draw()) * static_cast<uint64_t>(count) >> 32); }
    int Range(int from, int below) { return from + Below(below - from); }
    bool Coin() { return Draw() & 1; }
    uint32_t State() const { return state; }

private:
    uint32_t state;
};

/// Mixes two words into a seed.
constexpr uint32_t PairHash(uint32_t a, uint32_t b) { return a * 0x83B58237u + b * 0x833E3E29u + 0xA9D919BFu; }

} // namespace Korvane
