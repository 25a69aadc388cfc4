#include "engine/core/Time.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/fx/FxSystem.h"
#include "game/weapons/BoltProjectile.h"
#include "game/weapons/MissileProjectile.h"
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

/// Shots along +z at walls.
class Projectiles : public testing::Test {
protected:
    Play play;
    SceneObject& shots = SceneObject::Create("Shots");
    BoltProfile heavy{.speed = 90, .craterRadius = 1.1f, .heavy = true};

    static int Lost(const VoxelWorld& wall) { return wall.Dims.x * wall.Dims.y * wall.Dims.z - wall.SolidCount; }

    BoltProjectile& Bolt(bool pierces = false, bool lit = true)
    {
        auto& bolt = BoltProjectile::Create(shots, heavy, KorvaneLayers::PlayerWeaponMask);
        bolt.Fire(Zero, Forward, 1, pierces, lit, 1);
        return bolt;
    }
    MissileProjectile& Missile(const MissileProfile& profile = {}, VoxelDroneAI* target = nullptr, Vec3 inherited = Zero)
    {
        auto& missile = MissileProjectile::Create(shots, profile, KorvaneLayers::PlayerWeaponMask);
        missile.Fire(target, Zero, Forward, inherited);
        return missile;
    }
    /// Whether this sound was begun and still plays.
    static bool Hears(SoundId id)
    {
        std::set<std::shared_ptr<AudioClip>> variants;
        for (int i = 0; i < 50; ++i)
            variants.insert(KorvaneAudio::Clip(id));
        return std::ranges::any_of(FindAll<AudioSource>(),
                                   [&](auto* source) { return source->IsPlaying() && variants.contains(source->clip); });
    }
    static int LitBolts()
    {
        return static_cast<int>(std::ranges::count_if(
            FindAll<PointLight>(), [](auto* light) { return light->Object().template Get<BoltProjectile>(); }));
    }
};

} // namespace

TEST_F(Projectiles, ABoltDigsItsCraterInRockAndNoneInBedrock)
{
    VoxelWorld &rock = WallAt(10, 16), &bedrock = WallAt(-14, 16, VoxelType::Bedrock);
    BoltProjectile& bolt = Bolt();
    play.Seconds(0.2f);
    EXPECT_FALSE(bolt.Active());
    EXPECT_NEAR(Lost(rock), 205, 10);
    EXPECT_TRUE(Hears(SoundId::HeavyImpact));
    EXPECT_FALSE(Hears(SoundId::IndestructibleHit));
    bolt.Fire(Zero, Back, 1, false, true, 1);
    play.Seconds(0.2f);
    EXPECT_FALSE(bolt.Active());
    EXPECT_EQ(Lost(bedrock), 0);
    EXPECT_TRUE(Hears(SoundId::IndestructibleHit));
}

TEST_F(Projectiles, APiercingBoltGoesThroughOneThinWall)
{
    for (const int cellsThick : {4, 8}) {
        VoxelWorld &first = WallAt(5, cellsThick), &second = WallAt(12, 16), &third = WallAt(20, 16);
        Bolt(true);
        play.Seconds(0.4f);
        EXPECT_GT(Lost(first), 100);
        if (cellsThick == 4)
            EXPECT_NEAR(Lost(second), 205 * std::pow(BoltProjectile::PierceScale, 3), 15);
        else
            EXPECT_EQ(Lost(second), 0);
        EXPECT_EQ(Lost(third), 0);
        for (VoxelWorld* wall : {&first, &second, &third})
            wall->Object().DestroyNow();
    }
}

TEST_F(Projectiles, TwelveBoltsCarryALightAndHandItOn)
{
    std::vector<BoltProjectile*> bolts;
    for (int i = 0; i < BoltProjectile::MaxActiveLights + 1; ++i)
        bolts.push_back(&Bolt());
    EXPECT_EQ(LitBolts(), BoltProjectile::MaxActiveLights);
    bolts[3]->Object().SetActive(false); // any other code may switch a bolt off
    Bolt();
    EXPECT_EQ(LitBolts(), BoltProjectile::MaxActiveLights);
    play.Seconds(heavy.life + 0.1f);
    EXPECT_EQ(LitBolts(), 0);
}

TEST_F(Projectiles, AMissileDigsDeepOrBurnsOut)
{
    Vec3 end{0};
    MissileProjectile& missile = Missile();
    missile.Burst = [&](Vec3 point, Vec3) { end = point; };
    play.Seconds(3.9f);
    EXPECT_TRUE(missile.Active());
    play.Seconds(0.2f);
    EXPECT_FALSE(missile.Active());
    EXPECT_NEAR(end.z, 275, 3);

    const VoxelWorld& rock = WallAt(20, 24);
    end = Zero;
    missile.Fire(nullptr, Zero, Forward, Zero);
    play.Seconds(0.6f);
    EXPECT_NEAR(Lost(rock), 2140, 60);
    EXPECT_EQ(end, Zero) << "the burst belonged to the flight before";
}

TEST_F(Projectiles, MissilesTakeTheCraftsSpeedAlongButNeverItsRetreat)
{
    for (const auto& [inherited, first] : {std::pair{30.0f, 65.0f}, {-30.0f, 35.0f}}) {
        const MissileProjectile& missile = Missile({.maxSpeed = 100, .acceleration = 0}, nullptr, {0, 0, inherited});
        play.Frames(2); // the first one starts it
        EXPECT_NEAR(missile.Pose().Position().z, first / 64, first / 64 + 0.01f);
        const float before = missile.Pose().Position().z;
        play.Frame();
        EXPECT_NEAR(missile.Pose().Position().z - before, first / 64, 0.01f);
    }
}

TEST_F(Projectiles, OnlyMissilesThatSteerFollowATarget)
{
    SceneObject& body = SceneObject::Create("Drone");
    body.Pose().SetPosition(Vec3{40, 0, 40} - VoxelDroneAI::DefaultCenterLocal);
    auto& drone = body.Add<VoxelDroneAI>();
    const MissileProjectile &straight = Missile({}, &drone), &homing = Missile({.turnRate = 140, .maxSpeed = 55}, &drone);
    play.Seconds(0.7f);
    EXPECT_EQ(straight.Direction(), Forward);
    EXPECT_LT(Angle(homing.Direction(), drone.Center() - homing.Pose().Position()), 1);
    const Vec3 heading = homing.Direction();
    body.Destroy();
    play.Seconds(0.3f);
    EXPECT_LT(Angle(homing.Direction(), heading), 2) << "it flies on where the target was";
}

TEST_F(Projectiles, ShotsOfOtherPilotsSpareTheirCraftAndEnemies)
{
    SceneObject& craft = SceneObject::Create("Other Craft");
    craft.SetLayer(KorvaneLayers::Player);
    craft.Add<SphereCollider>().Set({0, 0, 1}, 0.5f);
    const VoxelWorld &enemy = WallAt(5, 2, VoxelType::DarkRock, KorvaneLayers::Enemy), &rock = WallAt(5.5f, 16);
    BoltProjectile& bolt = Bolt();
    bolt.MakeCosmetic(&craft);
    play.Seconds(0.2f);
    EXPECT_FALSE(bolt.Active());
    EXPECT_EQ(Lost(enemy), 0);
    EXPECT_GT(Lost(rock), 0);
}

TEST_F(Projectiles, HangStillInAPause)
{
    const auto& effects = SceneObject::Create("Effects").Add<FX::FxSystem>();
    BoltProjectile& bolt = Bolt();
    MissileProjectile& missile = Missile({.turnRate = 90});
    missile.SteerTo(Right);
    play.Seconds(0.3f);
    const Vec3 boltAt = bolt.Pose().Position(), missileAt = missile.Pose().Position(), heading = missile.Direction();
    const int sparks = effects.SparkCount();
    Engine::Time::SetScale(0);
    play.Frames(200);
    EXPECT_EQ(effects.SparkCount(), sparks);
    EXPECT_EQ(bolt.Pose().Position(), boltAt);
    EXPECT_EQ(missile.Pose().Position(), missileAt);
    EXPECT_EQ(missile.Direction(), heading);
    Engine::Time::SetScale(1);
    play.Frames(10);
    EXPECT_NEAR(bolt.Pose().Position().z - boltAt.z, 90 * 10 / 64.0f, 0.1f);
    EXPECT_GT(missile.Pose().Position().x, missileAt.x);
}
