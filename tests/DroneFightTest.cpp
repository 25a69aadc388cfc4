#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/SweptBody.h"
#include "game/enemies/EnemyBolt.h"
#include "game/pilot/PlayerVitals.h"
#include "game/run/CampaignRunState.h"
#include "tests/Play.h"
#include "tests/TestHall.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Gameplay;
using State = VoxelDroneAI::State;
using Style = VoxelDroneAI::CombatStyle;
using Korvane::Voxels::VoxelType, Korvane::Voxels::VoxelWorld;

namespace {

/// A scout at the origin and a pilot 30 m before it, with nothing between them.
class DroneFight : public testing::Test {
protected:
    static constexpr float Step = Time::FixedStep, FirstLook = 0.18f; ///< the moment is random

    DroneFight()
    {
        craft.SetLayer(Korvane::KorvaneLayers::Player);
        craft.Add<SweptBody>().gravity = false;
        craft.Pose().SetPose({0, 0, 30}, LookRotation(Back));
        hull.SetRaw(4, 4, 4, VoxelType::RobotCore);
        hull.Object().Add<LooseBody>().SetKinematic(true);
        scout.centerLocal = One;
        scout.bodyRadius = 1;
        scout.Pose().SetPose(Vec3{1, -1, 1}, LookRotation(Back)); // nose to the pilot
        scout.detectRange = 36, scout.loseRange = 85, scout.fireRange = 46;
        scout.burstInterval = 0.11f, scout.burstCooldown = {0.8f, 1.35f};
        scout.boltSpeed = 42, scout.damage = 5;
        EnemyBolt::Fired.Add([this](Vec3, Vec3, float speed, float, SceneObject*, float) {
            shots.push_back(Time::Now());
            boltSpeed = speed;
        });
    }
    ~DroneFight() override { EnemyBolt::Fired.Clear(); }

    /// Seconds until the scout starts to fight.
    float UntilCombat()
    {
        const float began = Time::Now();
        while (scout.Current() != State::Combat && Time::Now() - began < 3)
            play.Frame();
        return Time::Now() - began;
    }

    Play play;
    SceneObject& craft = SceneObject::Create("Craft");
    PlayerVitals& pilot = craft.Add<PlayerVitals>();
    VoxelWorld& hull =
        SolidBox(Int3{8}, Korvane::Voxels::Connectivity::Core, VoxelType::RobotArmor, Korvane::KorvaneLayers::Enemy);
    VoxelDroneAI& scout = hull.Object().Add<VoxelDroneAI>();
    std::vector<float> shots;
    float boltSpeed = 0;
};

} // namespace

TEST_F(DroneFight, HesitatesWhenThePilotLooksAtIt) { EXPECT_NEAR(UntilCombat(), 0.1f + FirstLook / 2, FirstLook / 2 + 2 * Step); }

TEST_F(DroneFight, HesitatesLongerWhenItSneaks)
{
    scout.style = Style::Sneaky;
    EXPECT_NEAR(UntilCombat(), 0.28f + FirstLook / 2, FirstLook / 2 + 2 * Step);
}

TEST_F(DroneFight, StrikesAtOnceWhenThePilotLooksAway)
{
    craft.Pose().SetRotation(NoTurn);
    EXPECT_LE(UntilCombat(), FirstLook + 2 * Step);
}

TEST_F(DroneFight, AnAmbusherWaitsUntilOneIsCloseOrLooksAway)
{
    scout.style = Style::Ambush;
    scout.detectRange = 64;
    craft.Pose().SetPosition({0, 0, 40});
    EXPECT_GE(UntilCombat(), 3);
    craft.Pose().SetRotation(NoTurn);
    EXPECT_LT(UntilCombat(), 0.3f);
    const float sprung = Time::Now();
    play.Seconds(1);
    ASSERT_FALSE(shots.empty());
    EXPECT_NEAR(shots[0] - sprung, 0.55f, 0.06f);
}

TEST_F(DroneFight, DiesOfItsEyesAndTheRunRemembersIt)
{
    auto& run = CampaignRunState::Ensure();
    run.Active = true;
    for (const Int3 eye : {Int3{1, 6, 0}, Int3{6, 6, 0}})
        hull.SetRaw(eye, VoxelType::SpawnerRed);
    scout.persistenceId = "enemy:Scout";
    play.Frame();
    hull.CarveSphere(hull.VoxelCenterWorld({1, 6, 0}), 0.2f, {});
    play.Frame();
    EXPECT_EQ(scout.Current(), State::Combat); // hit: no time to hesitate
    hull.CarveSphere(hull.VoxelCenterWorld({6, 6, 0}), 0.2f, {});
    bool died = false;
    VoxelDroneAI::Killed.Add(pilot, [&](VoxelDroneAI& drone) {
        drone.NetState(State::Patrol); // a message that comes too late
        died = drone.Current() == State::Dead;
    });
    play.Frame();
    EXPECT_TRUE(died);
    EXPECT_TRUE(run.killedEnemies.contains("enemy:Scout"));
}

TEST_F(DroneFight, FiresBurstsOnTheBeat)
{
    UntilCombat();
    const float began = Time::Now();
    play.Seconds(8);
    ASSERT_GE(shots.size(), 7u);
    EXPECT_GE(shots[0] - began, 0.55f - Step);
    EXPECT_NEAR(boltSpeed, 46.27f, 0.01f);
    for (size_t i = 1; i < shots.size(); ++i) {
        const float wait = shots[i] - shots[i - 1];
        if (i % 3)
            EXPECT_NEAR(wait, 0.11f / 0.46666667f, Step) << i;
        else
            EXPECT_TRUE(wait > 1.7f && wait < 2.9f + 2 * Step) << i << ' ' << wait;
    }
    EXPECT_LT(pilot.Shield, 100);
}

TEST_F(DroneFight, HuntsThroughTheFurnitureOfASleepingRoomAndStopsBeforeWalls)
{
    const auto block = [](Vec3 corner) -> VoxelWorld& {
        VoxelWorld& made = SolidBox({32, 32, 4}, Korvane::Voxels::Connectivity::None, VoxelType::Concrete);
        made.Pose().SetPosition(corner);
        return made;
    };
    block({-4, -4, 8}).Object().SetActive(false);
    block({-4, -4, 20});
    scout.detectRange = 0;
    scout.Alert({0, 0, 30}, false);
    float farthest = 0, longest = 0;
    for (int frame = 0; frame < 10 * 64; ++frame) {
        const Vec3 before = scout.Center();
        play.Frame();
        farthest = std::max(farthest, scout.Center().z);
        longest = std::max(longest, glm::distance(before, scout.Center()));
    }
    EXPECT_GT(farthest, 12);
    EXPECT_LE(longest, scout.maxSpeed * Step * 1.01f);
}

/// Twenty drones of all styles are called from room to room for five minutes.
TEST(DroneHunt, NeverEndsInAWall)
{
    Play play;
    const TestHall level;
    std::vector<TestHall::View> places = level.hallViews;
    places.insert(places.end(), level.roomViews.begin(), level.roomViews.end());
    SceneObject& craft = SceneObject::Create("Craft");
    craft.SetLayer(Korvane::KorvaneLayers::Player);
    craft.Add<SweptBody>().gravity = false;
    auto& pilot = craft.Add<PlayerVitals>();
    std::vector<Ref<VoxelDroneAI>> drones;
    for (int i = 0; i < 20; ++i) {
        VoxelDroneAI& drone = DroneAt(places[i * places.size() / 20].eye);
        drone.Object().Add<LooseBody>().SetKinematic(true);
        drone.style = static_cast<Style>(i % 4);
        drone.detectRange = 60, drone.loseRange = 110, drone.fireRange = 50, drone.maxSpeed = 11.6f, drone.acceleration = 20;
        drones.push_back(drone);
    }
    Random dice(3);
    int arrivals = 0;
    for (int second = 0; second < 300; ++second) {
        if (second % 6 == 0)
            craft.Pose().SetPosition(places[dice.Range(0, static_cast<int>(places.size()))].eye);
        pilot.ResetVitals();
        for (const auto& drone : drones)
            if (drone)
                drone->Alert(craft.Pose().Position(), false);
        play.Seconds(1);
        for (const auto& drone : drones)
            if (drone) {
                const Vec3 at = drone->Center();
                ASSERT_TRUE(level.world->ContainsWorldBounds(at)) << second << " s";
                ASSERT_FALSE(level.world->ContainsSolidAtWorld(at)) << second << " s";
                arrivals += glm::distance(at, craft.Pose().Position()) < 20;
            }
    }
    EXPECT_GT(arrivals, 300); // and they do reach their rooms
}
