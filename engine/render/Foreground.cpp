#include "engine/render/Foreground.h"

#include "engine/render/Footprint.h"

#include <algorithm>
#include <utility>

namespace Engine {
namespace {

constexpr float Nearest = 0.5f;   ///< metres; nearer corners lie so far beside the picture that too little is left of their depth
constexpr float LeastPixels = 16; ///< pixels that a face must cover to be worth its time
constexpr int MostCorners = 5;    ///< of a face that was cut off at the nearest plane

} // namespace

void Foreground::Begin(const ViewDescription& view)
{
    toScreen = view.viewProjection;
    toPicture = Mat4{1};
    toPicture[0][0] = toPicture[3][0] = Width * 0.5f;
    toPicture[1][1] = toPicture[3][1] = Height * 0.5f;
    toPicture = toPicture * toScreen;
    depths.assign(static_cast<size_t>(Width) * Height, 0);
}

void Foreground::Add(const CellChunk& chunk, std::span<const BatchRange> runs, const Mat4& toWorld)
{
    const Mat4 turn = toPicture * toWorld;
    for (const BatchRange& run : runs)
        for (uint32_t face = run.first; face < run.end; face += 4) {
            std::array<Vec4, 4> corners;
            for (int i = 0; i < 4; ++i) {
                const CellVertex& corner = chunk.vertices[face + i];
                corners[i] = turn[0] * static_cast<float>(corner.x) + turn[1] * static_cast<float>(corner.y) +
                             turn[2] * static_cast<float>(corner.z) + turn[3];
            }
            std::array<Vec3, MostCorners> shown;
            int count = 0;
            for (int i = 0; i < 4; ++i) {
                const Vec4 &from = corners[i], &to = corners[(i + 1) % 4];
                if (from.w >= Nearest)
                    shown[count++] = Vec3(from) / from.w;
                if ((from.w >= Nearest) != (to.w >= Nearest))
                    shown[count++] = Vec3(glm::mix(from, to, (Nearest - from.w) / (to.w - from.w))) / Nearest;
            }
            if (count > 2)
                AddFace(std::span(shown).first(count));
        }
}

void Foreground::AddFace(std::span<const Vec3> corners)
{
    const Vec3 a = corners[corners.size() / 2] - corners[0], b = corners.back() - corners[1];
    const float area = a.x * b.y - a.y * b.x; // twice of what it covers
    if (!(std::abs(area) > 2 * LeastPixels))
        return;

    // How far each row is covered.
    std::array<float, Height> lefts, rights;
    int bottom = Height, top = 0;
    for (const Vec3& corner : corners)
        bottom = std::min(bottom, PixelFrom(corner.y, Height)), top = std::max(top, PixelFrom(corner.y, Height));
    std::fill(lefts.begin() + bottom, lefts.begin() + std::max(bottom, top), static_cast<float>(Width));
    std::fill(rights.begin() + bottom, rights.begin() + std::max(bottom, top), 0.0f);
    for (size_t i = 0; i < corners.size(); ++i) {
        Vec3 low = corners[i], high = corners[(i + 1) % corners.size()];
        if (low.y > high.y)
            std::swap(low, high);
        const float slope = (high.x - low.x) / (high.y - low.y);
        for (int y = PixelFrom(low.y, Height); y < PixelFrom(high.y, Height); ++y) {
            const float x = low.x + slope * (static_cast<float>(y) + 0.5f - low.y);
            lefts[y] = std::min(lefts[y], x);
            rights[y] = std::max(rights[y], x);
        }
    }

    // Depth changes evenly across the picture. What counts is the farthest within a pixel.
    const float alongX = (a.z * b.y - a.y * b.z) / area, alongY = (a.x * b.z - a.z * b.x) / area;
    const float corner = corners[0].z - alongX * (corners[0].x - 0.5f) - alongY * (corners[0].y - 0.5f) -
                         (std::abs(alongX) + std::abs(alongY)) * 0.5f;
    for (int y = bottom; y < top; ++y) {
        float* row = &depths[static_cast<size_t>(y) * Width];
        const float left = corner + alongY * static_cast<float>(y);
        for (int x = PixelFrom(lefts[y], Width), end = PixelFrom(rights[y], Width); x < end; ++x)
            row[x] = std::max(row[x], left + alongX * static_cast<float>(x));
    }
}

bool Foreground::Hides(const Bounds& box, const Mat4& toWorld) const
{
    if (depths.empty())
        return false;
    const Bounds area = OnScreen(toScreen * toWorld, box, Nearest);
    const Vec2 size{Width, Height}, min = (Vec2(area.min) + 1.0f) * 0.5f * size, max = (Vec2(area.max) + 1.0f) * 0.5f * size;
    // A face that covers a pixel's middle counts for all of it, and so would hide what shows beside its edge.
    constexpr float Beside = 1;
    const int left = PixelFrom(min.x - 0.5f - Beside, Width), right = PixelFrom(max.x + 0.5f + Beside, Width),
              bottom = PixelFrom(min.y - 0.5f - Beside, Height), top = PixelFrom(max.y + 0.5f + Beside, Height);
    for (int y = bottom; y < top; ++y) {
        const float* row = &depths[static_cast<size_t>(y) * Width];
        if (std::any_of(row + left, row + right, [&](float depth) { return depth < area.max.z; }))
            return false;
    }
    return true;
}

} // namespace Engine
