#include "game/net/Adpcm.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace Korvane::Net::Adpcm {
namespace {

constexpr std::array<int, 8> IndexTable{-1, -1, -1, -1, 2, 4, 6, 8};
constexpr std::array<int, 89> StepTable{
    7,    8,    9,    10,   11,    12,    13,    14,    16,    17,    19,    21,    23,    25,    28,    31,    34,   37,
    41,   45,   50,   55,   60,    66,    73,    80,    88,    97,    107,   118,   130,   143,   157,   173,   190,  209,
    230,  253,  279,  307,  337,   371,   408,   449,   494,   544,   598,   658,   724,   796,   876,   963,   1060, 1166,
    1282, 1411, 1552, 1707, 1878,  2066,  2272,  2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894, 6484,
    7132, 7845, 8630, 9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};

} // namespace

int State::StepSize() const { return StepTable[static_cast<size_t>(index)]; }

void State::Step(int code)
{
    const int step = StepSize();
    int by = step >> 3;
    if (code & 4)
        by += step;
    if (code & 2)
        by += step >> 1;
    if (code & 1)
        by += step >> 2;
    predictor = std::clamp(code & 8 ? predictor - by : predictor + by, -32768, 32767);
    index = std::clamp(index + IndexTable[static_cast<size_t>(code & 7)], 0, 88);
}

std::vector<std::byte> Encode(std::span<const float> samples, State& state)
{
    const size_t count = samples.size() & ~size_t{1};
    std::vector<std::byte> packet(HeaderBytes + count / 2);
    packet[0] = static_cast<std::byte>(state.predictor & 255);
    packet[1] = static_cast<std::byte>(state.predictor >> 8 & 255);
    packet[2] = static_cast<std::byte>(state.index);
    for (size_t i = 0; i < count; ++i) {
        const int off = static_cast<int>(std::clamp(samples[i], -1.0f, 1.0f) * 32767) - state.predictor, step = state.StepSize();
        int code = off < 0 ? 8 : 0, left = std::abs(off);
        for (int bit = 4, size = step; bit > 0; bit >>= 1, size >>= 1)
            if (left >= size) {
                code |= bit;
                left -= size;
            }
        state.Step(code);
        packet[HeaderBytes + i / 2] |= static_cast<std::byte>(i % 2 ? code << 4 : code);
    }
    return packet;
}

size_t Decode(std::span<const std::byte> packet, std::span<float> into)
{
    if (packet.size() < HeaderBytes)
        return 0;
    State state{static_cast<int16_t>(std::to_integer<int>(packet[0]) | std::to_integer<int>(packet[1]) << 8),
                std::min(std::to_integer<int>(packet[2]), 88)};
    const size_t count = std::min(2 * (packet.size() - HeaderBytes), into.size());
    for (size_t i = 0; i < count; ++i) {
        const int both = std::to_integer<int>(packet[HeaderBytes + i / 2]);
        state.Step(i % 2 ? both >> 4 : both & 15);
        into[i] = static_cast<float>(state.predictor) / 32768;
    }
    return count;
}

} // namespace Korvane::Net::Adpcm
