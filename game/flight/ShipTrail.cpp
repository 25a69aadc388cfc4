#include "game/flight/ShipTrail.h"

#include "engine/core/Time.h"
#include "engine/core/Transform.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

void ShipTrail::FixedUpdate()
{
    constexpr int Forgotten = 150; // in one go: shifting the list at every step would cost
    const Vec3 here = Pose().Position();
    if (glm::distance(here, place) > LingerRadius) {
        place = here;
        since = Time::Now();
    }
    if (!Points.empty()) {
        const float moved = glm::distance(here, Points.back());
        if (moved < Spacing)
            return;
        if (moved > JumpDistance)
            Points.clear();
    }
    if (Points.size() >= MaxPoints)
        Points.erase(Points.begin(), Points.begin() + Forgotten);
    Points.push_back(here);
}

float ShipTrail::LingerSeconds() const { return Time::Now() - since; }

bool ShipTrail::IsOpen(Vec3 point, float radius)
{
    return !Voxels::VoxelWorld::IsSolidStructureAt(point, radius) &&
           !Physics::Overlaps(point, radius, KorvaneLayers::StructureMask) && InLevel(point);
}

bool ShipTrail::InLevel(Vec3 point)
{
    constexpr float Farthest = 900;               // no level is wider
    constexpr Vec3 Aside{0.031f, 0.047f, 0.023f}; // straight rays would slip along the seams of walls
    if (const Camera* camera = Camera::Main(); camera && camera->clear == Camera::Clear::Sky)
        return true;
    QueryFilter walls = KorvaneLayers::StructureMask;
    walls.backFaces = true;
    int rays = 0, fromWithin = 0;
    for (int i = -1; i <= 1; ++i)
        for (int j = -1; j <= 1; ++j)
            for (int k = -1; k <= 1; ++k) {
                if (i == 0 && j == 0 && k == 0)
                    continue;
                const Hit wall = Physics::Ray(point, Vec3{i, j, k} + Aside, Farthest, walls);
                if (!wall)
                    return false;
                ++rays;
                fromWithin += wall.back;
            }
    return fromWithin * 4 < rays;
}

Vec3 ShipTrail::OpenPoint(std::span<const Vec3> trail, Vec3 fallback, float radius)
{
    const auto newest = std::find_if(trail.rbegin(), trail.rend(), [&](Vec3 point) { return IsOpen(point, radius); });
    return newest == trail.rend() ? fallback : *newest;
}

Vec3 ShipTrail::OpenNear(Vec3 point, float radius, std::span<const Vec3> avoid, float clearance)
{
    constexpr float Rings[] = {1.8f, 3.2f, 4.6f, 6}, Slopes[] = {0, 0.7f, -0.7f};
    constexpr int Bearings = 12;
    constexpr float Speck = 0.1f;
    const auto isClear = [&](Vec3 p) {
        const auto isNear = [&](Vec3 taken) { return glm::distance(p, taken) < clearance; };
        return std::none_of(avoid.begin(), avoid.end(), isNear) && IsOpen(p, radius);
    };
    if (isClear(point))
        return point;
    const bool inAir = IsOpen(point, Speck); // then the new place must not lie behind a wall
    for (const float ring : Rings)
        for (const float slope : Slopes)
            for (int i = 0; i < Bearings; ++i) {
                const Vec3 way = AngleAxis(360.0f / Bearings * static_cast<float>(i), Up) * Forward + Up * slope;
                const Vec3 candidate = point + Normalised(way) * ring;
                if (isClear(candidate) && !(inAir && Physics::Line(point, candidate, KorvaneLayers::StructureMask)))
                    return candidate;
            }
    return point;
}

Vec3 ShipTrail::SafeCheckpoint(Vec3 saved, Vec3 entrance)
{
    constexpr float CraftFits = 0.5f, FromOthers = 1.8f;
    const Vec3 near = OpenNear(saved, CraftFits, {}, FromOthers);
    return IsOpen(near, CraftFits) ? near : entrance;
}

} // namespace Korvane::Gameplay
