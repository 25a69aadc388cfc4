#pragma once
#include <array>
#include <cstdint>
#include <cstring>
#if defined(__SSE2__)
#include <emmintrin.h>
#endif

/// Cells as bits: 16 in a row along x, 16 rows along y, 16 layers along z.
namespace Korvane::Voxels::BitRows {

using Square = std::array<uint16_t, 16>;
using Cube = std::array<Square, 16>;

/// A bit for each of 16 bytes that equals its partner.
inline uint16_t Equal(const uint8_t* a, const uint8_t* b)
{
#if defined(__SSE2__)
    const auto load = [](const uint8_t* p) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(p)); };
    return static_cast<uint16_t>(_mm_movemask_epi8(_mm_cmpeq_epi8(load(a), load(b))));
#else
    uint32_t bits = 0;
    for (int i = 0; i < 16; ++i)
        bits |= static_cast<uint32_t>(a[i] == b[i]) << i;
    return static_cast<uint16_t>(bits);
#endif
}

/// Turning a cube swaps ever smaller blocks across its diagonal, four rows (a word) at a time.
template <int Words, int Bits, uint64_t Mask> void SwapBlocks(uint64_t* word)
{
    const uint64_t differing = (word[0] >> Bits ^ word[Words]) & Mask;
    word[Words] ^= differing;
    word[0] ^= differing << Bits;
}

/// Bit x of row y becomes bit y of row x, in each layer.
inline Cube SwapXY(const Cube& cube)
{
    std::array<uint64_t, 64> words;
    std::memcpy(words.data(), cube.data(), sizeof words);
    for (int layer = 0; layer < 64; layer += 4)
        for (int i = 0; i < 2; ++i)
            SwapBlocks<2, 8, 0x00FF00FF00FF00FF>(&words[layer + i]);
    for (int i = 0; i < 64; i += 2)
        SwapBlocks<1, 4, 0x0F0F0F0F0F0F0F0F>(&words[i]);
    const auto swapWithin = [&](int bits, uint64_t mask) { // rows two apart and next to each other share a word
        for (uint64_t& word : words) {
            const uint64_t differing = (word >> bits ^ word) & mask;
            word ^= differing | differing << bits;
        }
    };
    swapWithin(30, 0x00000000CCCCCCCC);
    swapWithin(15, 0x0000AAAA0000AAAA);
    Cube turned;
    std::memcpy(turned.data(), words.data(), sizeof words);
    return turned;
}

/// Makes a byte of the bits that stand in the same place of eight rows.
inline void Gather(const std::array<uint16_t, 8>& rows, uint8_t (&bytes)[16])
{
    for (int half = 0; half < 2; ++half) {
        uint8_t square[8];
        for (int i = 0; i < 8; ++i)
            square[i] = static_cast<uint8_t>(rows[i] >> 8 * half);
        uint64_t word;
        std::memcpy(&word, square, sizeof word);
        const auto swap = [&](int bits, uint64_t mask) {
            const uint64_t differing = (word ^ word >> bits) & mask;
            word ^= differing ^ differing << bits;
        };
        swap(7, 0x00AA00AA00AA00AA);
        swap(14, 0x0000CCCC0000CCCC);
        swap(28, 0x00000000F0F0F0F0);
        std::memcpy(&bytes[8 * half], &word, sizeof word);
    }
}

} // namespace Korvane::Voxels::BitRows
