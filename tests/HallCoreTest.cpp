#include "game/halls/HallCore.h"
#include "game/common/Korvane.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using Korvane::Facility::HallCore;
using Korvane::Voxels::VoxelWorld;

TEST(HallCore, BlowsOnceCarvesThatReachItsHeartAddUp)
{
    Play play;
    SceneObject& hall = SceneObject::Create("Hall Core");
    auto& shell = hall.Add<VoxelWorld>();
    shell.Init({4, 4, 4}, Korvane::Voxels::Connectivity::None);
    auto& core = hall.Add<HallCore>();
    core.heartTop = 20;
    int blown = 0;
    core.Blown.Add([&](HallCore&) { ++blown; });

    const auto carve = [&](VoxelWorld& world, Vec3 at) {
        VoxelWorld::Carving(world, at, at + Right, 5, VoxelWorld::ShotKind::None, 0, 0);
    };
    auto& other = SceneObject::Create("Wall").Add<VoxelWorld>();
    for (int i = 0; i < 5; ++i) {
        carve(other, {0, 10, 0}); // not its shell
        carve(shell, {9, 10, 0}); // past its side
        carve(shell, {0, 26, 0}); // over its top
    }
    carve(shell, {6, 24, 0}); // just so reaches it
    carve(shell, {-7, -4, 0});
    EXPECT_EQ(blown, 0); // 25 each
    carve(shell, {0, 10, 0});
    carve(shell, {0, 10, 0});
    EXPECT_EQ(blown, 1);
}
