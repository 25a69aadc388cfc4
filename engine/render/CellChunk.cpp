#include "engine/render/CellChunk.h"

namespace Engine {
namespace {

// A shared exponent: 9 bits a channel, 5 for the power of two, 2^-24 up to about 65,000.
constexpr int MantissaBits = 9, ExponentBias = 15, MostExponent = 31;

} // namespace

uint32_t PackEmission(Vec3 light)
{
    const float strongest = std::max({light.x, light.y, light.z});
    if (!(strongest > 1e-6f))
        return 0;
    int exponent = std::clamp(std::ilogb(strongest) + 1 + ExponentBias, 0, MostExponent);
    if (std::ldexp(strongest, MantissaBits + ExponentBias - exponent) >= (1 << MantissaBits) - 0.5f && exponent < MostExponent)
        ++exponent; // it would round up to one more bit
    const auto channel = [&](float value) {
        const float scaled = std::ldexp(std::max(value, 0.0f), MantissaBits + ExponentBias - exponent);
        return static_cast<uint32_t>(std::min(scaled + 0.5f, static_cast<float>((1 << MantissaBits) - 1)));
    };
    return channel(light.x) | channel(light.y) << 9 | channel(light.z) << 18 | static_cast<uint32_t>(exponent) << 27;
}

Vec3 UnpackEmission(uint32_t packed)
{
    const Vec3 mantissa(packed & 511, packed >> 9 & 511, packed >> 18 & 511);
    return mantissa * std::ldexp(1.0f, static_cast<int>(packed >> 27) - ExponentBias - MantissaBits);
}

} // namespace Engine
