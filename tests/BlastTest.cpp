#include "game/blast/Blast.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/SweptBody.h"
#include "engine/render/Camera.h"
#include "game/blast/ComputerCraterSparks.h"
#include "game/weapons/WeaponProfiles.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

#include <set>

using namespace Korvane;
using namespace Korvane::Weapons;
using Gameplay::VoxelDroneAI;
using Voxels::VoxelType;
using Voxels::VoxelWorld;

namespace {

/// A drone's body without a brain.
VoxelWorld& BodyAt(Vec3 centre)
{
    VoxelWorld& body = SolidBox(Int3{8}, Voxels::Connectivity::None, VoxelType::RobotArmor, KorvaneLayers::Enemy);
    body.Pose().SetPosition(centre - 1.0f);
    return body;
}

} // namespace

/// A drone whose core blows up while the missile that hit it still carves.
TEST(Blast, ABlastWithinABlastLeavesNothingBehind)
{
    Play play;
    const VoxelWorld& rock = SolidBox({40, 40, 16}, Voxels::Connectivity::Ground, VoxelType::DarkRock);
    VoxelWorld &drone = BodyAt({5, 5, -1.5f}), &next = BodyAt({7, 5, -1.5f});
    int nested = 0;
    const Ref<SceneObject> ear = SceneObject::Create("Ear");
    for (VoxelWorld* world : {&drone, &next})
        VoxelWorld::Carving.Add(*ear, [&, world](VoxelWorld& hit, const Voxels::Carve&) {
            if (&hit != world || nested >= 4)
                return;
            ++nested;
            Blast::Canister(world == &drone ? Vec3{5, 5, -1} : Vec3{7, 5, -1}, 2.5f, 40, {});
            hit.Object().Destroy();
        });
    const int removed = Blast::MissileHit({5, 5, 0}, Back, Forward, {}, {});
    EXPECT_GE(nested, 2);
    EXPECT_GT(removed, 0);
    EXPECT_LT(rock.SolidCount, 40 * 40 * 16 - 2000);
    play.Frames(10);
    EXPECT_TRUE(play.Complaints().empty());
}

/// Each weapon damages steel differently, but a canister goes off the same way for all of them.
TEST(Blast, AnExplosionIsTheSameWhateverSetItOff)
{
    Play play;
    std::set<int> lost;
    for (const auto& shoot : std::vector<std::function<void()>>{[] {
                                                                    Blast::PlasmaHit({0, 0, 0.9f}, Back, 0.8f, 0, 1, {});
                                                                },
                                                                [] {
                                                                    Blast::Cut({0, 0, 0.9f}, Back, 0.8f, 0, 0);
                                                                },
                                                                [] {
                                                                    Vec3 end;
                                                                    Blast::Rail({0, 0, -3}, Forward, end, {});
                                                                }}) {
        VoxelWorld &drone = BodyAt({0, 0, 2}), &steel = WallAt(4, 8, VoxelType::ReinforcedMetal);
        steel.Pose().SetPosition({1, -5, 4});
        const int blowing = VoxelWorld::Carving.Add([&](VoxelWorld& hit, const Voxels::Carve&) {
            if (&hit == &drone && drone.SolidCount == 512 && --drone.SolidCount)
                Blast::Detonate({2, 0, 3.6f}, Up, 3, 0, {});
        });
        play.Frame();
        shoot();
        lost.insert(40 * 40 * 8 - steel.SolidCount);
        VoxelWorld::Carving.Remove(blowing);
        drone.Object().DestroyNow();
        steel.Object().DestroyNow();
    }
    EXPECT_EQ(lost.size(), 1u);
    EXPECT_GT(*lost.begin(), 100);
}

TEST(Blast, WhatIsFarFromTheEyeCostsLess)
{
    Play play;
    SceneObject::Create("Eye").Add<Camera>().main = true;
    struct {
        float distance;
        int tier, ofFive, ofOne;
    } cases[] = {{30, 0, 5, 1}, {30.1f, 1, 2, 0}, {60, 1, 2, 0}, {60.1f, 2, 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(Blast::LodTier({0, 0, c.distance}), c.tier) << c.distance;
        EXPECT_EQ(Blast::Budget(5, c.tier), c.ofFive) << c.distance;
        EXPECT_EQ(Blast::Budget(1, c.tier), c.ofOne) << c.distance;
    }
}

TEST(Blast, ThrowsEveryLooseBodyOnceAndHeavyOnesLess)
{
    Play play;
    const auto body = [](Vec3 at, float mass, int boxes) {
        SceneObject& object = SceneObject::Create("Crate");
        object.Pose().SetPosition(at);
        auto& loose = object.Add<LooseBody>();
        for (int i = 0; i < boxes; ++i)
            object.Add<BoxCollider>().Set(Up * (i - 0.5f * (boxes - 1)) * 0.1f, One * 0.5f);
        loose.gravity = false;
        loose.mass = mass;
        return &loose;
    };
    const auto *light = body({3, 0, 0}, 1, 1), *many = body({-3, 0, 0}, 3, 4);
    const auto *heavy = body({0, 0, 3}, 12, 1), *out = body({9, 0, 0}, 1, 1);
    play.Frame();
    Blast::Impulse(Zero, 8, 10);
    const float speed = glm::length(light->Velocity());
    EXPECT_GT(speed, 3);
    EXPECT_GT(light->Velocity().x, std::abs(light->Velocity().y));
    EXPECT_NEAR(glm::length(many->Velocity()), speed, 0.2f);
    EXPECT_NEAR(glm::length(heavy->Velocity()), speed / 2, 0.2f);
    EXPECT_EQ(out->Velocity(), Zero);
}

TEST(Blast, OwnBoltsAtAWallAheadDontThrowTheCraft)
{
    Play play;
    const auto thrown = [&](int layer) {
        SceneObject& object = SceneObject::Create("Body");
        object.SetLayer(layer);
        auto& body = object.Add<SweptBody>();
        body.mass = 3;
        Blast::PlasmaHit({0, 0, 2}, Back, 1.1f, 0, 1, {});
        const float speed = glm::length(body.Velocity());
        object.DestroyNow();
        return speed;
    };
    EXPECT_GT(thrown(KorvaneLayers::Fragment), 3);
    const float craft = thrown(KorvaneLayers::Player);
    EXPECT_GT(craft, 0.1f);
    EXPECT_LT(craft, 0.5f);
}

TEST(Blast, AMegaMissileBreaksDronesInClearView)
{
    Play play;
    WallAt(0, 4);
    const VoxelDroneAI &near = DroneAt({0, 0, -9}), &far = DroneAt({6, 0, -13});
    const VoxelDroneAI &covered = DroneAt({0, 0, 9}), &away = DroneAt({-8, 0, -17});
    play.Frame();
    Blast::MissileHit(Zero, Back, Forward, MissileOfType(MissileType::Mega, {}), {});
    const auto lost = [](const VoxelDroneAI& drone) { return 512 - drone.Object().Get<VoxelWorld>()->SolidCount; };
    EXPECT_GT(lost(near), lost(far));
    EXPECT_GT(lost(far), 0);
    EXPECT_EQ(lost(covered), 0);
    EXPECT_EQ(lost(away), 0);
}

TEST(Blast, TheCuttersBeamEndsOnWhatItCannotCut)
{
    Play play;
    const auto bore = [] { return Blast::Bore(Zero, Forward, {18, 4, 0.65f, 4}, {}); };
    EXPECT_FALSE(bore().hitNonCarvable) << "open air";
    WallAt(9, 12, VoxelType::Bedrock);
    {
        const Ref<SceneObject> rock = WallAt(5, 4).Object();
        EXPECT_FALSE(bore().hitNonCarvable);
        rock->DestroyNow();
    }
    EXPECT_TRUE(bore().hitNonCarvable);
    EXPECT_NEAR(bore().endPoint.z, 9, 0.11f);
}

TEST(Blast, AShotComputerSparksOnInOnePlaceForOneCrater)
{
    Play play;
    const auto count = [] { return FindAll<ComputerCraterSparks>().size(); };
    ComputerCraterSparks::Spawn(Zero, Up, 1);
    ComputerCraterSparks::Spawn({0.5f, 0, 0}, Up, 1);
    EXPECT_EQ(count(), 1u);
    for (int i = 1; i < 30; ++i)
        ComputerCraterSparks::Spawn({i * 2.0f, 0, 0}, Up, 1);
    EXPECT_EQ(count(), static_cast<size_t>(ComputerCraterSparks::MaxActive));
    play.Seconds(14.1f);
    EXPECT_EQ(count(), 0u);
}
