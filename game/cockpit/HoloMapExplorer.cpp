#include "game/cockpit/HoloMapExplorer.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "engine/render/Texture.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/voxels/VoxelWorld.h"

#include <numbers>

namespace Korvane::Gameplay {
namespace {

constexpr int BandBits = 64;            // cells in a band
constexpr int OwnStorey = 2, Reach = 7; // cells up and down that count as the craft's level, and that are shown at all
constexpr uint64_t Window = (1u << (2 * Reach + 1)) - 1;

/// Multiples of these shares of a turn spread evenly, however many there are.
constexpr double Golden = 0.618034, Plastic = 0.7548777, GoldenSquared = 0.381966;
double Spread(uint32_t n, double share)
{
    const double turns = n * share;
    return turns - std::floor(turns);
}

/// The colours of the map, with alpha.
using Pixel = std::array<uint8_t, 4>;
constexpr Pixel Glass{4, 18, 26, 160}; // dark, so that all reads before a white wall

constexpr Pixel OnGlass(Pixel ink)
{
    const int below = Glass[3] * (255 - ink[3]) / 255, alpha = ink[3] + below;
    Pixel mixed{0, 0, 0, static_cast<uint8_t>(alpha)};
    for (size_t i = 0; i < 3; ++i)
        mixed[i] = static_cast<uint8_t>((ink[i] * ink[3] + Glass[i] * below) / alpha);
    return mixed;
}

} // namespace

void HoloMapExplorer::Reset()
{
    columns.clear();
    spotted.clear();
    lowest = INT_MAX;
    highest = INT_MIN;
    pixels.fill({});
    if (sliceTex)
        sliceTex->Upload(std::as_bytes(std::span(pixels)));
}

uint64_t HoloMapExplorer::IdOf(const Component& c)
{
    const LifeTicket ticket = c.Ticket(); // an address may be used again
    return static_cast<uint64_t>(ticket.slot) << 32 | ticket.generation;
}

// ---- Looking ------------------------------------------------------------------------------------------------------------

void HoloMapExplorer::CheckEntityVisibility(Vec3 camPos, Vec3 camFwd, const Component& c, Vec3 worldPos, float maxDist)
{
    constexpr float EdgeOfView = 0.15f; // cosine of the angle off the view's middle
    constexpr float Slack = 1.2f;       // metres by which its place may lie within a wall
    const Vec3 way = worldPos - camPos;
    const float distance = glm::length(way);
    if (IsSpotted(c) || distance > maxDist || distance < 0.01f || glm::dot(camFwd, way) < EdgeOfView * distance)
        return;
    const Hit hit = Physics::Ray(camPos, way, distance, KorvaneLayers::StructureMask);
    if (!hit || hit.distance >= distance - Slack || hit.collider->Object().IsUnder(c.Object()))
        MarkSpotted(c);
}

void HoloMapExplorer::SampleLineOfSight(const Transform& eye)
{
    constexpr int InView = 24, AllRound = 4;
    constexpr float HalfHeight = 34, HalfWidth = 52; // degrees
    constexpr float Turn = 2 * std::numbers::pi_v<float>;
    const Vec3 from = eye.Position();
    for (int i = 0; i < InView + AllRound; ++i) {
        const uint32_t n = rayCursor++;
        const auto share = static_cast<float>(Spread(n, Golden));
        Vec3 way;
        if (i < InView) {
            const float up = glm::radians((2 * static_cast<float>(Spread(n, Plastic)) - 1) * HalfHeight);
            const float aside = glm::radians((2 * share - 1) * HalfWidth);
            way = eye.Rotation() * Vec3{std::sin(aside), std::sin(up), std::cos(up)};
        } else {
            way = {std::cos(share * Turn), (static_cast<float>(Spread(n, GoldenSquared)) - 0.5f) * 0.35f, std::sin(share * Turn)};
        }
        if (const Hit hit = Physics::Ray(from, way, SightRange, KorvaneLayers::StructureMask))
            Learn(hit);
    }
}

void HoloMapExplorer::Learn(const Hit& hit)
{
    const SceneObject& object = hit.collider->Object();
    if (const auto* drone = object.GetInParents<VoxelDroneAI>())
        return MarkSpotted(*drone);
    const auto* world = object.GetInParents<Voxels::VoxelWorld>();
    if (!world || !world->IsInitialized() || world->IsDynamicBody() || world->IsVolatileProp)
        return;
    const Int3 cell = WorldToCell(hit.point - hit.normal * (0.45f * world->VoxelSize())); // just within the wall
    columns[BandKey(cell.x, cell.z, cell.y >> 6)] |= uint64_t{1} << (cell.y & (BandBits - 1));
    lowest = std::min(lowest, cell.y);
    highest = std::max(highest, cell.y);
}

uint64_t HoloMapExplorer::BandKey(int cx, int cz, int band)
{
    const auto low = [](int value, int bits) { return static_cast<uint64_t>(value) & ((uint64_t{1} << bits) - 1); };
    return low(cx, 22) << 42 | low(cz, 22) << 20 | low(band, 20);
}

void HoloMapExplorer::GetElevationRange(float currentY, float& minY, float& maxY) const
{
    constexpr float Least = 12;
    minY = currentY - Least;
    maxY = currentY + Least;
    if (lowest > highest)
        return;
    minY = std::min(minY, (static_cast<float>(lowest) + 0.5f) * CellSize);
    maxY = std::max(maxY, (static_cast<float>(highest) + 0.5f) * CellSize);
}

// ---- The picture --------------------------------------------------------------------------------------------------------

const std::shared_ptr<Texture>& HoloMapExplorer::UpdateSliceTexture(Vec3 shipPos, Vec3 ahead, float mapRange)
{
    if (!sliceTex)
        sliceTex = Texture::Create({TexSize, TexSize}, {}, std::as_bytes(std::span(pixels)));
    Classify(shipPos, ahead, mapRange);
    CloseGaps(Round(1.4f * CellSize * TexSize / (2 * mapRange))); // a cell's diagonal
    Paint();
    sliceTex->Upload(std::as_bytes(std::span(pixels)));
    return sliceTex;
}

HoloMapExplorer::Storey HoloMapExplorer::StoreyAt(Int2 column, int shipCell) const
{
    const auto band = [&](int number) {
        const auto found = columns.find(BandKey(column.x, column.y, number));
        return found == columns.end() ? 0 : found->second;
    };
    constexpr uint64_t Below = (1u << (Reach - OwnStorey)) - 1, Above = Below << (Reach + OwnStorey + 1);
    const int first = shipCell - Reach, shift = first & (BandBits - 1);
    uint64_t cells = band(first >> 6) >> shift;
    if (shift > BandBits - 2 * Reach - 1)
        cells |= band((first >> 6) + 1) << (BandBits - shift);
    cells &= Window;
    return cells & ~(Below | Above) ? Storey::Level : cells & Above ? Storey::Above : cells ? Storey::Below : Storey::None;
}

void HoloMapExplorer::Classify(Vec3 shipPos, Vec3 ahead, float mapRange)
{
    constexpr float Rim = 0.98f; // squared; the outermost texels stay clear, since the edge of a texture is drawn on and on
    const auto share = [](int texel) { return (static_cast<float>(texel) + 0.5f) * (2.0f / TexSize) - 1; };
    const int shipCell = WorldToCell(shipPos).y;
    const Vec2 ship{shipPos.x, shipPos.z}, forward = Vec2{ahead.x, ahead.z} * mapRange, right{forward.y, -forward.x};
    Int2 last{INT_MIN};
    Storey found = Storey::None;
    for (int row = 0; row < TexSize; ++row)
        for (int texel = 0; texel < TexSize; ++texel) {
            const float up = share(row), aside = share(texel);
            Storey& storey = storeys[static_cast<size_t>(row * TexSize + texel)];
            storey = Storey::BeyondRim;
            if (up * up + aside * aside > Rim)
                continue;
            const Vec2 ground = (ship + right * aside + forward * up) / CellSize;
            if (const Int2 column{Floor(ground.x), Floor(ground.y)}; column != last) {
                last = column;
                found = StoreyAt(column, shipCell);
            }
            storey = found;
        }
}

/// Closes gaps between rays: without this, seen floors would look riddled with holes.
void HoloMapExplorer::CloseGaps(int most)
{
    const auto along = [&](int from, int step) {
        int last = 0; // the last known one
        for (int i = 1; i < TexSize; ++i) {
            const Storey storey = storeys[static_cast<size_t>(from + i * step)];
            if (storey == Storey::None)
                continue;
            if (i - last <= most + 1 && storeys[static_cast<size_t>(from + last * step)] == storey)
                while (++last < i)
                    storeys[static_cast<size_t>(from + last * step)] = storey;
            last = i;
        }
    };
    for (int line = 0; line < TexSize; ++line) {
        along(line * TexSize, 1);
        along(line, TexSize);
    }
}

/// Draws outlines alone: cells that are solid on all sides stay clear, so that walls read as lines.
void HoloMapExplorer::Paint()
{
    static constexpr Pixel ScanLine = OnGlass({28, 110, 140, 16}), Glow = OnGlass({40, 180, 220, 56});
    static constexpr Pixel Ink[] = {{}, OnGlass({68, 228, 255, 224}), OnGlass({42, 165, 210, 74}), OnGlass({32, 118, 175, 58})};
    for (int row = 0; row < TexSize; ++row)
        for (int texel = 0; texel < TexSize; ++texel) {
            const auto at = static_cast<size_t>(row * TexSize + texel);
            const Storey storey = storeys[at];
            if (storey == Storey::BeyondRim) {
                pixels[at] = {};
                continue;
            }
            const Storey around[] = {storeys[at - 1], storeys[at + 1], storeys[at - TexSize], storeys[at + TexSize]};
            const auto isLevel = [](Storey one) { return one == Storey::Level; };
            pixels[at] = row % 4 ? Glass : ScanLine;
            if (storey == Storey::None) {
                if (std::ranges::any_of(around, isLevel))
                    pixels[at] = Glow;
            } else if (std::ranges::any_of(around, [&](Storey one) { return one != storey; })) {
                pixels[at] = Ink[static_cast<size_t>(storey)];
            }
        }
}

} // namespace Korvane::Gameplay
