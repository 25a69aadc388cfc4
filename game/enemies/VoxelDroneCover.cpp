#include "engine/core/SceneObject.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/voxels/VoxelWorld.h"

#include <array>

// Where a drone waits, and behind what it withdraws.
namespace Korvane::Gameplay {

using Voxels::VoxelWorld;

namespace {

/// Eight directions round the horizon, leaning up or down by `y`.
Vec3 Round(int eighth, float y)
{
    const float angle = glm::radians(45.0f * static_cast<float>(eighth));
    return Normalised({std::cos(angle), y, std::sin(angle)});
}

/// All around at its own height, and above: nothing hides below a drone.
const std::array<Vec3, 14>& CoverDirections()
{
    static const std::array<Vec3, 14> directions = [] {
        std::array<Vec3, 14> made;
        for (int i = 0; i < 8; ++i)
            made[i] = Round(i, 0);
        for (int i = 0; i < 4; ++i) {
            const Vec3 diagonal = Round(2 * i + 1, 0);
            made[8 + i] = Normalised({0.65f * diagonal.x, 0.76f, 0.65f * diagonal.z});
        }
        made[12] = Normalised({0.35f, 0.94f, 0});
        made[13] = Normalised({-0.35f, 0.94f, 0});
        return made;
    }();
    return directions;
}

} // namespace

/// The nearest wall with room before it; for an ambusher rather a ledge above.
Vec3 VoxelDroneAI::TuckHomeToCover(Vec3 start, bool preferHighPerch) const
{
    const float range = preferHighPerch ? 18 : 15, standoff = bodyRadius + (preferHighPerch ? 1.35f : 2);
    const QueryFilter walls = Walls(true);
    float best = INFINITY;
    Vec3 result = start;
    for (const Vec3 direction : CoverDirections()) {
        const Hit wall = Physics::Ray(start, direction, range, walls);
        if (!wall || wall.distance <= standoff + 0.5f)
            continue;
        const float score = wall.distance - (preferHighPerch && direction.y > 0.5f ? 4.5f : 0);
        const Vec3 place = start + direction * (wall.distance - standoff);
        if (score < best && !VoxelWorld::IsSolidStructureAt(place, bodyRadius + 0.2f, &Object()) &&
            !Physics::Overlaps(place, bodyRadius + 0.25f, walls) && HasLineOfSight(start, place, 0.4f * bodyRadius)) {
            best = score;
            result = place;
        }
    }
    return result;
}

Vec3 VoxelDroneAI::PickOpenLookDirection(Vec3 pos) const
{
    constexpr float Far = 40;
    constexpr Vec3 AlsoDown[] = {{0, -0.7507135f, 0.6606279f}, {0, -0.7507135f, -0.6606279f}};
    const QueryFilter walls = Walls();
    float most = -1;
    Vec3 result{0};
    for (int i = 0; i < 10; ++i) {
        const Vec3 direction = i < 8 ? Round(i, -0.15f) : AlsoDown[i - 8];
        const Hit wall = Physics::Ray(pos, direction, Far, walls);
        if (const float open = wall ? wall.distance : Far; open > most) {
            most = open;
            result = direction;
        }
    }
    return result;
}

Vec3 VoxelDroneAI::FindSideCover(Vec3 c, Vec3 side) const
{
    float nearest = 10;
    Vec3 result{0};
    for (const Vec3 way : {-side, side})
        if (const Hit wall = Physics::Ray(c, way, 10, Walls());
            wall && wall.distance > bodyRadius + 1.5f && wall.distance < nearest) {
            nearest = wall.distance;
            result = way;
        }
    return result;
}

} // namespace Korvane::Gameplay
