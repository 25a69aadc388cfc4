#include "content/sounds/Fourier.h"

#include <bit>
#include <numbers>

namespace Korvane::Content {

void FourierTransform(std::vector<std::complex<float>>& values, bool backward)
{
    const size_t count = values.size();
    for (size_t i = 1, mirrored = 0; i < count; ++i) {
        size_t bit = count / 2;
        for (; mirrored & bit; bit /= 2)
            mirrored ^= bit;
        mirrored ^= bit;
        if (i < mirrored)
            std::swap(values[i], values[mirrored]);
    }
    std::vector<std::complex<float>> turns(count / 2);
    for (size_t i = 0; i < turns.size(); ++i)
        turns[i] = std::polar(1.0f, static_cast<float>((backward ? 2 : -2) * std::numbers::pi * static_cast<double>(i) /
                                                       static_cast<double>(count)));
    for (size_t half = 1; half < count; half *= 2)
        for (size_t start = 0; start < count; start += 2 * half)
            for (size_t i = 0; i < half; ++i) {
                const auto a = values[start + i], b = values[start + i + half] * turns[i * (count / 2 / half)];
                values[start + i] = a + b;
                values[start + i + half] = a - b;
            }
    if (backward)
        for (auto& value : values)
            value /= static_cast<float>(count);
}

std::vector<float> Convolve(const std::vector<float>& sound, const std::vector<float>& response, bool endless)
{
    const size_t length = sound.size() + response.size();
    const size_t size = std::bit_ceil(length);
    std::vector<std::complex<float>> both(size);
    // One transform for two real signals: the sound is the real half, the response the imaginary one.
    for (size_t i = 0; i < sound.size(); ++i)
        both[i].real(sound[i]);
    for (size_t i = 0; i < response.size(); ++i)
        both[i].imag(response[i]);
    FourierTransform(both);
    std::vector<std::complex<float>> product(size);
    for (size_t i = 0; i < size; ++i) {
        const auto here = both[i], there = std::conj(both[(size - i) % size]);
        product[i] = (here + there) * (here - there) * std::complex<float>(0, -0.25f);
    }
    FourierTransform(product, true);

    std::vector<float> heard(endless ? sound.size() : length);
    for (size_t i = 0; i < length; ++i)
        heard[i % heard.size()] += product[i].real();
    return heard;
}

} // namespace Korvane::Content
