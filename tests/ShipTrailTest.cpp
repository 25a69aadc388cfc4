#include "game/flight/ShipTrail.h"

#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using Korvane::Gameplay::ShipTrail;
using namespace Korvane::Voxels;

namespace {

/// A cave of 10 m about the origin, in walls 1 m thick, with a pillar.
class Cave : public testing::Test {
protected:
    static constexpr int Cells = 48;
    static constexpr float Cell = 0.25f;

    Play play;
    VoxelWorld& world = Build();

    static VoxelWorld& Build()
    {
        SceneObject& object = SceneObject::Create("Cave");
        object.Pose().SetPosition(Vec3{-Cells * Cell / 2});
        auto& world = object.Add<VoxelWorld>();
        world.Init(Int3{Cells}, Connectivity::None, true, false, Cell);
        for (int z = 0; z < Cells; ++z)
            for (int y = 0; y < Cells; ++y)
                for (int x = 0; x < Cells; ++x)
                    if (std::min({x, y, z}) < 4 || std::max({x, y, z}) >= Cells - 4 || (x >= 36 && x < 40 && z >= 20 && z < 28))
                        world.SetRaw(x, y, z, VoxelType::DarkRock);
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        return world;
    }
    static constexpr Vec3 InPillar{3.5f, 0, 0};
};

} // namespace

TEST_F(Cave, KnowsWhatLiesInsideIt)
{
    EXPECT_TRUE(ShipTrail::IsOpen(Zero, 0.5f));
    EXPECT_FALSE(ShipTrail::IsOpen(InPillar, 0.5f));
    EXPECT_FALSE(ShipTrail::IsOpen({0, 0, 4.8f}, 0.5f)) << "too close to the wall";
    EXPECT_FALSE(ShipTrail::InLevel({0, 0, 20}));
    EXPECT_FALSE(ShipTrail::InLevel({0, 0, 5.5f})) << "within the wall";
    auto& camera = SceneObject::Create("Eye").Add<Camera>();
    camera.main = true;
    camera.clear = Camera::Clear::Sky;
    EXPECT_TRUE(ShipTrail::InLevel({0, 0, 20}));
}

TEST_F(Cave, ACheckpointThatRockGrewOverMovesAside)
{
    const Vec3 entrance{-4, 0, 0};
    EXPECT_EQ(ShipTrail::SafeCheckpoint({1, 0, 0}, entrance), Vec3(1, 0, 0));
    const Vec3 moved = ShipTrail::SafeCheckpoint(InPillar, entrance);
    EXPECT_TRUE(ShipTrail::IsOpen(moved, 0.5f));
    EXPECT_LE(glm::distance(moved, InPillar), 6.01f);
    EXPECT_EQ(ShipTrail::SafeCheckpoint({0, 0, 40}, entrance), entrance);
}

TEST_F(Cave, NewPlacesKeepTheirDistanceAndStayInSight)
{
    const Vec3 taken[] = {{0, 0, 0}, {0, 0, 2}};
    const Vec3 found = ShipTrail::OpenNear(Zero, 0.7f, taken, 1.8f);
    for (const Vec3 other : taken)
        EXPECT_GE(glm::distance(found, other), 1.8f);
    EXPECT_TRUE(ShipTrail::IsOpen(found, 0.7f));
    EXPECT_FALSE(Physics::Line(Zero, found));
    const Vec3 trail[] = {{-2, 0, 0}, {-1, 0, 0}, InPillar};
    EXPECT_EQ(ShipTrail::OpenPoint(trail, Zero, 0.5f), trail[1]);
}

TEST(ShipTrail, GrowsByTheMetreAndBeginsAnewAfterATeleport)
{
    Play play;
    SceneObject& craft = SceneObject::Create("Craft");
    auto& trail = craft.Add<ShipTrail>();
    const auto fly = [&](float metres) {
        for (float flown = 0; flown < metres; flown += 0.25f) {
            craft.Pose().Translate({0, 0, 0.25f});
            play.Frame();
        }
    };
    play.Frames(30);
    EXPECT_EQ(trail.Points.size(), 1u);
    fly(10);
    EXPECT_NEAR(static_cast<float>(trail.Points.size()), 11, 1);
    craft.Pose().Translate({13, 0, 0});
    play.Frames(2);
    ASSERT_EQ(trail.Points.size(), 1u);
    EXPECT_EQ(trail.Points[0], craft.Pose().Position());

    trail.Points.assign(600, craft.Pose().Position());
    fly(1);
    EXPECT_EQ(trail.Points.size(), 451u);
}
