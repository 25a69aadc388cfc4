#pragma once
#include <bit>
#include <cstdint>

namespace Korvane::Sandbox {

/// The dice of the caves: xorshift32, so that a seed means the same cave on every machine and for every peer.
class CaveRandom {
public:
    /// `salt` keeps the dice of a cave's plan, rock and furniture apart.
    CaveRandom(int seed, uint32_t salt) : state((salt * 6271u + static_cast<uint32_t>(seed) * 9781u + 12345u) | 1u) { Step(); }

    float Value() { return std::bit_cast<float>(0x3F800000u | Draw() >> 9) - 1; } ///< 0 up to, not including, 1
    float Range(float min, float max) { return min + Value() * (max - min); }
    int Range(int min, int below)
    {
        return min + static_cast<int>(static_cast<uint64_t>(Draw()) * static_cast<uint32_t>(below - min) >> 32);
    }
    bool Flip() { return Draw() & 1; }

private:
    uint32_t Draw()
    {
        const uint32_t drawn = state;
        Step();
        return drawn;
    }
    void Step()
    {
        state ^= state << 13;
        state ^= state >> 17;
        state ^= state << 5;
    }

    uint32_t state;
};

} // namespace Korvane::Sandbox
