#include "game/city/MountedDetails.h"

#include "engine/jobs/Jobs.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"

#include <optional>

namespace Korvane::Monuments {
namespace {

using Vertex = FloatingCityBlueprint::Vertex;

/// How far a detail must move along its front to sit on the wall behind it; none where it can't be, or can't be seen.
std::optional<float> WayToWall(Vec3 center, Vec3 front, std::span<const Vertex> vertices)
{
    constexpr float Uneven = 0.45f, Inward = 0.7f; // metres that a wall may be off; of the way from the middle to a corner
    std::optional<float> way;
    for (const Vertex& corner : vertices) {
        if (glm::dot(corner.normal, front) < 0.99f)
            continue;
        const Vec3 out = corner.position - center;
        const float half = glm::dot(out, front); // of its thickness
        const Vec3 from = center + (half + Uneven) * front + (out - half * front) * Inward;
        if (Physics::Overlaps(from, 0.02f, KorvaneLayers::WallMask))
            continue;
        const Hit wall = Physics::Ray(from, -front, 2 * (half + Uneven), KorvaneLayers::WallMask);
        if (!wall)
            return {};
        way = std::max(way.value_or(-Uneven), 2 * half + Uneven - wall.distance);
    }
    return way;
}

} // namespace

FloatingCityBlueprint MountDetails(FloatingCityBlueprint blueprint)
{
    constexpr int Batch = 64;
    Jobs::For(static_cast<int>(blueprint.tier2Islands.size()), Batch, [&](int number) {
        auto& detail = blueprint.tier2Islands[number];
        if (detail.vertCount == 0 || detail.triCount == 0)
            return;
        const std::span vertices(&blueprint.vertices[detail.vertOffset], detail.vertCount);
        const Vec3 front = vertices[blueprint.indices[detail.triOffset]].normal;
        const std::optional<float> way = WayToWall(detail.center, front, vertices);
        if (!way) {
            detail.vertCount = detail.triCount = 0;
            return;
        }
        detail.center += *way * front;
        for (Vertex& vertex : vertices)
            vertex.position += *way * front;
    });
    return blueprint;
}

} // namespace Korvane::Monuments
