#include "game/city/MountedDetails.h"

#include "engine/jobs/Jobs.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"

#include <array>
#include <optional>

namespace Korvane::Monuments {
namespace {

using Vertex = FloatingCityBlueprint::Vertex;

bool IsTurned(Vec3 normal) { return std::max({std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)}) < 0.999f; }

/// How far a detail must move along its front to sit on the wall behind it; none where it can't be, or can't be seen.
std::optional<float> WayToWall(Vec3 center, Vec3 front, std::span<const Vertex> vertices)
{
    constexpr float Inward = 0.7f;                       // of the way from the middle to a corner
    const float uneven = IsTurned(front) ? 0.7f : 0.45f; // metres that a wall may be off: one that is round has steps
    std::optional<float> way;
    std::optional<Vec3> last;
    for (const Vertex& corner : vertices) {
        if (glm::dot(corner.normal, front) < 0.99f)
            continue;
        const Vec3 out = corner.position - center;
        const float half = glm::dot(out, front); // of its thickness
        const auto look = [&](Vec3 aside) {
            const Vec3 from = center + (half + uneven) * front + aside;
            if (Physics::Overlaps(from, 0.02f, KorvaneLayers::WallMask))
                return true;
            const Hit wall = Physics::Ray(from, -front, 2 * (half + uneven), KorvaneLayers::WallMask);
            if (wall)
                way = std::max(way.value_or(-uneven), 2 * half + uneven - wall.distance);
            return static_cast<bool>(wall);
        };
        const Vec3 aside = out - half * front;
        if (!look(aside * Inward))
            return {};
        if (IsTurned(front) && last)
            for (const float share : {0.0f, 0.2f, 0.4f, 0.6f, 0.8f, 1.0f}) // the highest step may lie anywhere
                look(glm::mix(*last, aside, share) * 0.95f);
        last = aside;
    }
    return way;
}

/// Whether some of a triangle lies in the plane of cells that look the same way. Both would show there by turns.
bool LiesInWall(const std::array<const Vertex*, 3>& corners)
{
    constexpr float Apart = 0.02f, Grid = 0.25f; // metres; most cells lie on that grid, and few others need as close a look
    const Vec3 from = corners[0]->position, normal = corners[0]->normal;
    const float plane = glm::dot(from, normal);
    const bool isOnGrid = std::abs(plane - Grid * std::round(plane / Grid)) < Apart;
    const float step = isOnGrid || IsTurned(normal) ? 0.2f : 0.4f;
    const Vec3 toSecond = corners[1]->position - from, toThird = corners[2]->position - from;
    const Int2 steps{Ceil(glm::length(toSecond) / step), Ceil(glm::length(toThird) / step)};
    for (int i = 0; i < steps.x; ++i)
        for (int k = 0; k < steps.y; ++k) {
            const Vec2 share = (Vec2(i, k) + 0.5f) / Vec2(steps);
            const Vec3 at = from + toSecond * share.x + toThird * share.y;
            if (share.x + share.y > 1)
                continue;
            if (const Hit wall = Physics::Ray(at + normal * Apart, -normal, 2 * Apart, KorvaneLayers::WallMask);
                wall && glm::dot(wall.normal, normal) > 0.99f)
                return true;
        }
    return false;
}

/// The way out of the plane of a wall beside the detail, or behind it; none where it lies in no such plane.
std::optional<Vec3> WayOffWalls(const FloatingCityBlueprint& blueprint, const FloatingCityBlueprint::Tier2Island& detail,
                                Vec3 front)
{
    constexpr float Enough = 0.05f; // metres
    for (int triangle = 0; triangle < detail.triCount; ++triangle) {
        std::array<const Vertex*, 3> corners;
        for (int i = 0; i < 3; ++i)
            corners[i] = &blueprint.vertices[detail.vertOffset + blueprint.indices[detail.triOffset + 3 * triangle + i]];
        if (const Vec3 normal = corners[0]->normal; LiesInWall(corners)) // its front comes forth, its sides slip behind the wall
            return glm::dot(normal, front) > 0.5f ? front * Enough : normal * -Enough;
    }
    return {};
}

} // namespace

FloatingCityBlueprint MountDetails(FloatingCityBlueprint blueprint)
{
    constexpr int Batch = 64, MostMoves = 8;
    Jobs::For(static_cast<int>(blueprint.tier2Islands.size()), Batch, [&](int number) {
        auto& detail = blueprint.tier2Islands[number];
        if (detail.vertCount == 0 || detail.triCount == 0)
            return;
        const std::span vertices(&blueprint.vertices[detail.vertOffset], detail.vertCount);
        const Vec3 front = vertices[blueprint.indices[detail.triOffset]].normal;
        const auto leaveOut = [&] { detail.vertCount = detail.triCount = 0; };
        const std::optional<float> way = WayToWall(detail.center, front, vertices);
        if (!way)
            return leaveOut();
        const auto move = [&](Vec3 by) {
            detail.center += by;
            for (Vertex& vertex : vertices)
                vertex.position += by;
        };
        move(*way * front);
        for (int moves = 0; const std::optional<Vec3> off = WayOffWalls(blueprint, detail, front); ++moves) {
            if (moves == MostMoves) // walls on both sides of it, so that it leaves one's plane for the other's
                return leaveOut();
            move(*off);
        }
    });
    return blueprint;
}

} // namespace Korvane::Monuments
