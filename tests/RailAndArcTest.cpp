#include "engine/physics/BoxCollider.h"
#include "engine/render/LineRenderer.h"
#include "game/blast/IShotReceiver.h"
#include "game/weapons/ArcCaster.h"
#include "game/weapons/RailDriver.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Weapons;
using Gameplay::VoxelDroneAI;
using Voxels::VoxelType;
using Voxels::VoxelWorld;

namespace {

/// A gun at the origin that fires along +z at drones.
class RailAndArc : public testing::Test {
protected:
    Play play;
    SceneObject& effects = SceneObject::Create("Effects");

    static Vec3 At(float angle, float distance) { return AngleAxis(angle, Up) * Forward * distance; }
    static int Lost(const VoxelDroneAI& drone) { return 512 - drone.Object().Get<VoxelWorld>()->SolidCount; }
    LineRenderer& Beam(const char* name) { return *FindObject(name)->GetInChildren<LineRenderer>(); }
    std::vector<int> Chain(std::initializer_list<Vec3> centres)
    {
        std::vector<VoxelDroneAI*> drones;
        for (const Vec3 centre : centres)
            drones.push_back(&DroneAt(centre));
        play.Frame();
        ArcCaster::Chain chain;
        ArcCaster::FindChain(Zero, Forward, chain);
        std::vector<int> places;
        for (const auto& link : chain)
            places.push_back(static_cast<int>(std::ranges::find(drones, link.Get()) - drones.begin()));
        for (VoxelDroneAI* drone : drones)
            drone->Object().DestroyNow();
        return places;
    }
};

struct Receiver : Component, IShotReceiver {
    int shots = 0;
    void OnShot(Vec3, Vec3) override { ++shots; }
};

using Links = std::vector<int>;

} // namespace

TEST_F(RailAndArc, ARailShotDrillsTwelveMetresAndItsBeamThins)
{
    auto& rail = RailDriver::Create(effects);
    VoxelDroneAI& drone = DroneAt({0, 0, 10});
    VoxelWorld& rock = SolidBox({16, 16, 80}, Voxels::Connectivity::None, VoxelType::DarkRock);
    rock.Pose().SetPosition({-2, -2, 20});
    SceneObject& behind = SceneObject::Create("Switch");
    behind.Add<BoxCollider>().Set({0, 0, 45}, One);
    auto& receiver = behind.Add<Receiver>();

    const Vec3 end = rail.Fire(Zero, Forward, Zero);
    EXPECT_GT(Lost(drone), 0);
    EXPECT_NEAR(end.z, 20 + 12 - 2, 0.2f) << "the drone took two metres of it";
    EXPECT_TRUE(rock.SolidAt(rock.WorldToVoxel({0, 0, 31})));
    EXPECT_FALSE(rock.SolidAt(rock.WorldToVoxel({0, 0, 29})));
    EXPECT_EQ(receiver.shots, 0);

    LineRenderer& beam = Beam("Rail Beam");
    play.Seconds(RailDriver::FadeSeconds / 2);
    EXPECT_NEAR(beam.width, RailDriver::GlowWidth / 4, 0.02f);
    play.Seconds(RailDriver::FadeSeconds / 2 + 0.02f);
    EXPECT_FALSE(beam.IsEnabled());
    rail.Fire(Zero, Forward, Zero);
    rail.Cancel();
    play.Frame();
    EXPECT_FALSE(beam.IsEnabled());

    VoxelDroneAI& other = DroneAt({0, 8, 10});
    rail.Replay({0, 8, 0}, Forward);
    EXPECT_EQ(Lost(other), 0) << "another pilot's machine decides about enemies";
}

TEST_F(RailAndArc, AnArcLeapsToTheNearestOfTheAimAndOn)
{
    EXPECT_EQ(Chain({{0, 0, 5}, {0, 0, 10}, {0, 0, 15}, {0, 0, 20}}), (Links{0, 1, 2}));
    EXPECT_EQ(Chain({{0, 0, 17.5f}}), Links{});
    EXPECT_EQ(Chain({{0, 0, 16.9f}}), Links{0});
    EXPECT_EQ(Chain({At(31, 10), At(-33, 10)}), (Links{0})) << "the second is 10.6 m from the first";
    EXPECT_EQ(Chain({At(33, 10)}), Links{});
    EXPECT_EQ(Chain({At(20, 10), At(-10, 10), At(-10, 15)}), (Links{1, 2, 0}));

    SceneObject& wall = SceneObject::Create("Wall");
    wall.Add<BoxCollider>().Set({0, 0, 7.5f}, {9, 9, 0.5f});
    EXPECT_EQ(Chain({{0, 0, 5}, {0, 0, 10}}), Links{0});
}

TEST_F(RailAndArc, AHeldArcEatsIntoDronesAndCracklesWithoutOne)
{
    auto& arc = ArcCaster::Create(effects);
    LineRenderer& line = Beam("Arc");
    VoxelDroneAI &first = DroneAt({0, 0, 6}), &second = DroneAt({0, 0, 11});
    const auto hold = [&](float seconds) {
        for (float t = 0; t < seconds; t += 1 / 64.0f) {
            play.Frame();
            arc.Hold(Zero, Forward, {0, 0, 100}, Zero);
        }
    };
    hold(1);
    EXPECT_GT(Lost(first), 10);
    EXPECT_GT(Lost(second), 10);
    EXPECT_EQ(line.points.size(), 1 + 2 * 24u);
    EXPECT_EQ(line.points.back(), second.Center());

    first.Object().Destroy();
    hold(0.04f);
    EXPECT_EQ(line.points.size(), 1 + 24u) << "a dead drone leaves the arc at once";
    second.Object().Destroy();
    hold(0.2f);
    EXPECT_LT(glm::distance(line.points.back(), {0, 0, 9.6f}), 1.2f);
    arc.Release();
    EXPECT_FALSE(line.IsEnabled());

    const Vec3 ends[] = {{0, 0, 5}, {0, 5, 5}};
    arc.ShowRemote(Zero, ends);
    for (const bool shown : {true, false}) {
        play.Seconds(0.1f);
        arc.HideWhenStale();
        EXPECT_EQ(line.IsEnabled(), shown);
    }
    const Vec3 nowhere[] = {{0, 0, 5}, {0, NAN, 5}};
    arc.ShowRemote(Zero, nowhere);
    EXPECT_FALSE(line.IsEnabled()) << "a peer may send anything";
}
