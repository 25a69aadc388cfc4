#include "engine/physics/BoxCollider.h"
#include "engine/physics/LooseBody.h"
#include "engine/render/Camera.h"
#include "game/blast/Blast.h"
#include "game/common/Korvane.h"
#include "game/enemies/PrototypeDrone.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/DroneDeathFx.h"
#include "game/fx/VoxelDebrisPool.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using Korvane::Gameplay::BuildPrototypeDrone, Korvane::Gameplay::VoxelDroneAI;
using State = VoxelDroneAI::State;

namespace {

/// Two drones 30 m apart with a wall before the second one.
class Drones : public testing::Test {
protected:
    static VoxelDroneAI& At(Vec3 centre)
    {
        SceneObject& body = SceneObject::Create("Drone");
        body.Pose().SetPosition(centre - VoxelDroneAI::DefaultCenterLocal);
        return body.Add<VoxelDroneAI>();
    }
    Drones()
    {
        SceneObject::Create("Wall").Add<BoxCollider>().Set({0, 0, 25}, {50, 50, 1});
        play.Frame();
    }

    Play play;
    VoxelDroneAI &open = At({0, 0, 0}), &walled = At({0, 0, 30});
};

} // namespace

TEST_F(Drones, HearHalfAsFarRoundCorners)
{
    EXPECT_EQ(VoxelDroneAI::HearSound({0, 0, 20}, 0, Zero), 0);
    EXPECT_EQ(VoxelDroneAI::HearSound({0, 0, 20}, 19, Zero), 0); // 10 m off behind the wall: needs 19.3
    EXPECT_EQ(VoxelDroneAI::HearSound({0, 0, 20}, 19.5f, Zero), 1);
    EXPECT_EQ(open.Current(), State::Patrol);
    EXPECT_EQ(walled.Current(), State::Search);
    EXPECT_EQ(VoxelDroneAI::HearSound({0, 0, 20}, 20.5f, Zero), 2);
}

TEST_F(Drones, NoticeAShotThatPassesCloseAndCallForHelp)
{
    const float near = open.nearMissRadius + open.bodyRadius;
    VoxelDroneAI::NoticeShot({near + 0.1f, 0, -9}, {near + 0.1f, 0, 9}, Zero);
    EXPECT_EQ(open.Current(), State::Patrol);
    VoxelDroneAI::NoticeShot({near - 0.1f, 0, -9}, {near - 0.1f, 0, 9}, Zero);
    EXPECT_EQ(open.Current(), State::Search);
    EXPECT_EQ(walled.Current(), State::Search); // 30 m away: called
}

TEST(DroneWreck, HangsUntilTheBlastThenFlies)
{
    Play play;
    auto& hull = BuildPrototypeDrone(&SceneObject::Create("Level"), Zero);
    hull.BreakApartOnDeath();
    const Vec3 core = hull.Object().Add<VoxelDroneAI>().Center();
    int killed = 0;
    const int listener = VoxelDroneAI::Killed.Add([&](VoxelDroneAI&) { ++killed; });
    play.Frames(2);
    Korvane::Voxels::VoxelWorld::CarveCapsuleAll(core, core + Up * 0.1f, 0.6f, {});
    play.Frame();
    VoxelDroneAI::Killed.Remove(listener);
    EXPECT_EQ(killed, 1);

    const auto* death = FindFirst<Korvane::FX::DroneDeathFx>();
    ASSERT_TRUE(death);
    const Ref<LooseBody> piece(FindFirst<LooseBody>());
    ASSERT_TRUE(piece);
    const Vec3 at = piece->Position();
    play.Seconds(death->BlastAt() - 0.05f);
    EXPECT_EQ(piece->Position(), at);
    play.Seconds(0.4f);
    EXPECT_GT(glm::distance(piece->Position(), at), 1);
}

TEST(DroneWreck, IsOneAtOnceHoweverFarAway)
{
    using namespace Korvane;
    Play play;
    SceneObject::Create("Eye").Add<Camera>().main = true;
    int killed = 0;
    const int listener = VoxelDroneAI::Killed.Add([&](VoxelDroneAI&) { ++killed; });
    for (const float radius : {1.5f, 5.0f}) { // its core, and all of it
        auto& hull = BuildPrototypeDrone(&SceneObject::Create("Level"), {0, 0, 80});
        const Vec3 core = hull.Object().Add<VoxelDroneAI>().Center();
        play.Frames(2);
        killed = 0;
        Weapons::Blast::Detonate(core, Up, radius, 0, {});
        EXPECT_EQ(killed, 1) << radius;
    }
    VoxelDroneAI::Killed.Remove(listener);
}

TEST(DroneWreck, ACubeThatFliesAgainElsewhereIsNotCalledBack)
{
    using namespace Korvane;
    Play play;
    auto& pool = SceneObject::Create("Effects").Add<FX::VoxelDebrisPool>();
    const auto spawn = [&](Vec3 at) { return pool.Spawn(at, Zero, Zero, Voxels::VoxelType::RobotArmor, 0.25f, 0); };
    for (const int kind : {0, 1}) { // a plain burst, and the one that shakes its wreck
        pool.Clear();
        FX::DroneDeathFx::Next = kind;
        auto& death = FX::DroneDeathFx::Play(Zero, 1, NoTurn);
        MovingBody* cube = spawn(Zero);
        death.HoldPieces({Ref(cube)}, [](MovingBody& piece) { piece.SetVelocity(Up * 100.0f); }, {});
        while (spawn({500, 0, 0}) != cube) // until the pool takes its oldest
            ;
        play.Seconds(death.BlastAt() + 0.1f);
        EXPECT_NEAR(cube->Position().x, 500, 1);
        EXPECT_LT(cube->Velocity().y, 0);
    }
}
