#include "engine/core/Noise.h"

#include <array>
#include <glm/gtc/noise.hpp>

namespace Engine::Noise {
namespace {

constexpr float Lattice = 289; ///< the pattern repeats after so many steps

float Wrap(float x) { return x - std::floor(x * (1 / Lattice)) * Lattice; }

/// What a corner of the lattice contributes, by table: worked out anew for each corner it takes most of the time, and
/// whole caves are made of this noise.
struct Corners {
    std::array<int16_t, 600> scramble; ///< of the sum of one coordinate and the scrambled ones before it
    std::array<Vec3, 290> gradient;

    Corners()
    {
        for (size_t i = 0; i < scramble.size(); ++i) {
            const float x = static_cast<float>(i);
            scramble[i] = static_cast<int16_t>(Wrap((x * 34 + 1) * x));
        }
        // Points on a square of 7 by 7, folded to an octahedron and pushed to about unit length.
        constexpr float Seventh = 0.142857142857f;
        for (size_t i = 0; i < gradient.size(); ++i) {
            const float p = static_cast<float>(i), j = p - 49 * std::floor(p * Seventh * Seventh);
            const float column = std::floor(j * Seventh), row = std::floor(j - 7 * column);
            float x = column * (2 * Seventh) + (0.5f * Seventh - 1), y = row * (2 * Seventh) + (0.5f * Seventh - 1);
            const float height = 1 - std::abs(x) - std::abs(y);
            if (height <= 0) {
                const float flipX = std::floor(x) * 2 + 1, flipY = std::floor(y) * 2 + 1;
                x -= flipX;
                y -= flipY;
            }
            const Vec3 g{x, y, height};
            gradient[i] = g * (1.79284291400159f - 0.85373472095314f * glm::dot(g, g));
        }
    }

    const Vec3& At(int x, int y, int z) const { return gradient[scramble[scramble[scramble[z] + y] + x]]; }
};

const Corners corners;

} // namespace

float Simplex(Vec3 p)
{
    constexpr float Skew = 1.0f / 3, Unskew = 1.0f / 6;
    const Vec3 cell = glm::floor(p + glm::dot(p, Vec3{Skew}));
    const Vec3 from0 = p - cell + glm::dot(cell, Vec3{Unskew});

    // The tetrahedron of the cell that holds the point: two more corners on the way from (0, 0, 0) to (1, 1, 1).
    const int xy = from0.x >= from0.y, yz = from0.y >= from0.z, zx = from0.z >= from0.x;
    const Int3 first{std::min(xy, 1 - zx), std::min(yz, 1 - xy), std::min(zx, 1 - yz)};
    const Int3 second{std::max(xy, 1 - zx), std::max(yz, 1 - xy), std::max(zx, 1 - yz)};
    const Vec3 from1 = from0 - Vec3(first) + Unskew, from2 = from0 - Vec3(second) + Skew, from3 = from0 - 0.5f;

    const Int3 at{static_cast<int>(Wrap(cell.x)), static_cast<int>(Wrap(cell.y)), static_cast<int>(Wrap(cell.z))};
    const auto share = [&](Vec3 from, Int3 corner) {
        const float reach = std::max(0.6f - glm::dot(from, from), 0.0f), squared = reach * reach;
        return squared * squared * glm::dot(corners.At(at.x + corner.x, at.y + corner.y, at.z + corner.z), from);
    };
    return 42 * (share(from0, Int3{0}) + share(from1, first) + share(from2, second) + share(from3, Int3{1}));
}

float Perlin(float x, float y) { return Clamp01(0.5f + 0.5f * glm::perlin(Vec2{x, y})); }
float SignedPerlin(Vec2 p) { return glm::perlin(p); }

} // namespace Engine::Noise
