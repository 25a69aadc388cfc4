#include "engine/core/Random.h"
#include "engine/physics/CubeBody.h"
#include "engine/physics/Queries.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;

namespace {

constexpr int FloorCells = 8;

std::vector<CubeBody*> ThrowCubes(int count)
{
    Random random(5);
    std::vector<CubeBody*> cubes;
    for (int i = 0; i < count; ++i) {
        SceneObject& object = SceneObject::Create("Cube");
        object.SetLayer(9);
        object.Pose().SetLocalScale(0.2f);
        CubeBody& cube = object.Add<CubeBody>();
        cube.size = 0.2f;
        cube.mass = 0.08f;
        cube.ResetPose({random.Range(5.0f, 15.0f), random.Range(2.5f, 6.0f), random.Range(5.0f, 15.0f)}, random.Rotation());
        cube.SetVelocity(random.InUnitSphere() * 10.0f);
        cube.SetSpin(random.InUnitSphere() * 14.0f);
        cubes.push_back(&cube);
    }
    return cubes;
}

} // namespace

TEST(DebrisCube, LiesDownFlatSleepsAndFallsAgainWhenItsGroundIsCarved)
{
    Play play;
    SceneObject& level = SceneObject::Create("Level");
    CellCollider& ground = MakeCells(level, {80, 40, 80}, 0.25f,
                                     [](Int3 c) { return c.y < FloorCells || c.x == 0 || c.z == 0 || c.x == 79 || c.z == 79; });
    const std::vector<CubeBody*> cubes = ThrowCubes(100);
    play.Seconds(5);
    for (const CubeBody* cube : cubes) {
        EXPECT_TRUE(cube->IsAsleep());
        EXPECT_NEAR(cube->Position().y, FloorCells * 0.25f + 0.1f, 0.003f);
        float flattest = 0; // the most upward of its sides
        for (const Vec3 side : {Right, Up, Forward})
            flattest = std::max(flattest, std::abs((cube->Rotation() * side).y));
        EXPECT_GT(flattest, 0.999f);
    }
    // An explosion finds them though they have no collider of their own.
    std::vector<Collider*> found;
    Physics::OverlapAll({10, 2, 10}, 30, found, 1 << 9);
    EXPECT_EQ(found.size(), cubes.size());
    EXPECT_EQ(found[0]->Body()->Object().Name(), "Cube");

    FillCells(ground, [](Int3 c) { return c.y < 4; });
    play.Seconds(2);
    for (const CubeBody* cube : cubes)
        EXPECT_NEAR(cube->Position().y, 4 * 0.25f + 0.1f, 0.003f);
}
