#include "engine/core/Random.h"
#include "engine/physics/Bodies.h"
#include "engine/physics/Queries.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;

namespace {

/// Rough ground with caves and loose lumps: every sort of edge and corner, full and open chunks too.
bool Rough(Int3 c)
{
    const float height = 20 + 8 * std::sin(c.x * 0.2f) * std::cos(c.z * 0.17f);
    const bool cave = std::sin(c.x * 0.31f) + std::sin(c.y * 0.37f) + std::sin(c.z * 0.29f) > 1.2f;
    return (c.y < height && !cave) || (c.x * 7 + c.y * 13 + c.z * 5) % 97 == 0;
}

/// The slow truth about cells, in their own space, by looking at every one of them.
struct SlowCells {
    std::vector<Int3> solid;
    const SolidityGrid& grid;

    explicit SlowCells(const SolidityGrid& g) : grid(g)
    {
        EachCell(g.Cells(), [&](Int3 cell) {
            if (g.IsSolid(cell))
                solid.push_back(cell);
        });
    }
    /// Nearest front face that a ray goes through: the share of the motion, or 2.
    double Ray(glm::dvec3 origin, glm::dvec3 motion) const
    {
        double first = 2;
        for (const Int3 cell : solid)
            for (int axis = 0; axis < 3; ++axis) {
                const int side = motion[axis] > 0 ? -1 : 1;
                Int3 neighbour = cell;
                neighbour[axis] += side;
                const double at = (cell[axis] + (side > 0) - origin[axis]) / motion[axis];
                if (!(at >= 0 && at < first) || grid.IsSolid(neighbour))
                    continue;
                const glm::dvec3 met = origin + motion * at;
                const int u = (axis + 1) % 3, v = (axis + 2) % 3;
                if (met[u] >= cell[u] && met[u] <= cell[u] + 1 && met[v] >= cell[v] && met[v] <= cell[v] + 1)
                    first = at;
            }
        return first;
    }
    double Distance(glm::dvec3 point) const
    {
        double square = 1e18;
        for (const Int3 cell : solid) {
            const glm::dvec3 low{cell}, away = point - glm::clamp(point, low, low + 1.0);
            square = std::min(square, glm::dot(away, away));
        }
        return std::sqrt(square);
    }
    /// Walks as far as the nearest cell surely allows, again and again.
    double Sphere(glm::dvec3 centre, double radius, glm::dvec3 motion) const
    {
        const double length = glm::length(motion);
        for (double gone = 0; gone < length;) {
            const double free = Distance(centre + motion * (gone / length)) - radius;
            if (free < 1e-4)
                return gone / length;
            gone += free;
        }
        return 2;
    }
};

} // namespace

TEST(PhysicsQuery, CellsAnswerLikeASlowSearchThroughAllOfThem)
{
    Play play;
    SceneObject& object = SceneObject::Create("Rock");
    CellCollider& rock = MakeCells(object, {70, 40, 52}, 0.25f, Rough);
    const SlowCells slow(rock.Grid());
    Random random(7);
    auto somewhere = [&] { return Vec3{random.Range(-5.0f, 75.0f), random.Range(-3.0f, 45.0f), random.Range(-5.0f, 57.0f)}; };

    for (const Quat turn : {NoTurn, Euler(20, 130, -35)}) {
        object.Pose().SetPose({30, -7, 12}, turn);
        object.Pose().SetLocalScale(turn == NoTurn ? 1 : 0.6f);
        const float unit = 0.25f * object.Pose().Scale().x;
        auto toWorld = [&](Vec3 cell) { return object.Pose().PointToWorld(cell * 0.25f); };
        int hits = 0;
        for (int i = 0; i < 300; ++i) {
            const Vec3 from = somewhere(), to = somewhere();
            const double expected = slow.Ray(from, to - from);
            const float length = glm::distance(from, to) * unit;
            const Hit hit = Physics::Ray(toWorld(from), toWorld(to) - toWorld(from), length);
            ASSERT_EQ(static_cast<bool>(hit), expected <= 1) << i;
            EXPECT_EQ(Physics::Line(toWorld(from), toWorld(to)), expected <= 1);
            if (hit) {
                EXPECT_NEAR(hit.distance, expected * length, 1e-3f) << i;
            }
            hits += expected <= 1;
        }
        EXPECT_GT(hits, 100);

        int touches = 0;
        for (int i = 0; i < 60; ++i) {
            const Vec3 from = somewhere(), to = from + (somewhere() - from) * 0.5f;
            const float radius = random.Range(0.3f, 4.0f);
            const double distance = slow.Distance(from);
            EXPECT_EQ(Physics::Overlaps(toWorld(from), radius * unit), distance < radius);
            Vec3 out;
            const float depth = Physics::Penetration(toWorld(from), radius * unit, rock, out);
            if (distance > 0) {
                EXPECT_NEAR(depth, std::max(0.0, radius - distance) * unit, 1e-3f);
            }
            if (distance <= radius)
                continue;
            const double expected = slow.Sphere(from, radius, to - from);
            const float length = glm::distance(from, to) * unit;
            const Hit hit = Physics::SphereCast(toWorld(from), radius * unit, toWorld(to) - toWorld(from), length);
            ASSERT_EQ(static_cast<bool>(hit), expected <= 1) << i;
            if (hit) {
                EXPECT_NEAR(hit.distance, expected * length, 2e-3f) << i;
            }
            touches += expected <= 1;
        }
        EXPECT_GT(touches, 10);
    }
}
