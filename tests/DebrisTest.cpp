#include "engine/physics/MovingBody.h"
#include "engine/render/MeshRenderer.h"
#include "game/fx/VoxelDebrisPool.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Korvane;
using FX::Debris, FX::VoxelDebrisPool, Voxels::VoxelType;

namespace {

MovingBody* Throw(VoxelType type, float glow, bool white = false)
{
    return VoxelDebrisPool::Instance()->Spawn({0, 50, 0}, Zero, Zero, type, 0.25f, glow, 1, white);
}

Vec4 Glow(MovingBody& cube) { return cube.Object().Get<MeshRenderer>()->overrides.Vector("_EmissionColor"); }

} // namespace

TEST(Debris, ThePoolReusesItsOldestCube)
{
    Play play;
    EXPECT_EQ(VoxelDebrisPool::Instance(), nullptr);
    auto& pool = SceneObject::Create("Effects").Add<VoxelDebrisPool>();
    pool.capacity = 100; // a level may raise the pool's minimum, never lower it
    MovingBody* first = Throw(VoxelType::Concrete, 0);
    for (int i = 1; i < VoxelDebrisPool::LeastCapacity; ++i)
        Throw(VoxelType::Concrete, 0);
    EXPECT_EQ(Throw(VoxelType::Concrete, 0), first);
    EXPECT_EQ(pool.ActiveCount(), VoxelDebrisPool::LeastCapacity);
    play.Seconds(6.1f);
    EXPECT_EQ(pool.ActiveCount(), 0);

    MovingBody* last = Throw(VoxelType::Concrete, 0);
    pool.Clear();
    EXPECT_FALSE(last->Object().IsActive());
    EXPECT_EQ(Throw(VoxelType::Concrete, 0), last);
    pool.capacity = 0;
    EXPECT_EQ(Throw(VoxelType::Concrete, 0), nullptr);
}

TEST(Debris, ACubeThatWasHiddenAndHeldFliesAgain)
{
    Play play;
    auto& pool = SceneObject::Create("Effects").Add<VoxelDebrisPool>();
    MovingBody* cube = Throw(VoxelType::Concrete, 0);
    cube->SetKinematic(true);
    cube->Object().Get<MeshRenderer>()->SetEnabled(false);
    pool.Clear();
    ASSERT_EQ(Throw(VoxelType::Concrete, 0), cube);
    play.Seconds(0.5f);
    EXPECT_LT(cube->Position().y, 49.5f);
    EXPECT_TRUE(cube->Object().Get<MeshRenderer>()->IsEnabled());
}

TEST(Debris, BouncesLittleSinceTheGroundDoesNot)
{
    Play play;
    SceneObject::Create("Effects").Add<VoxelDebrisPool>();
    SolidBox({40, 4, 40}).Pose().SetPosition({-5, -1, -5});
    play.Frame();
    MovingBody* cube = VoxelDebrisPool::Instance()->Spawn(Up, Down * 8.0f, Zero, VoxelType::Concrete, 0.25f, 0);
    for (int i = 0; i < 30 && cube->Velocity().y <= 0; ++i)
        play.Frame();
    EXPECT_NEAR(cube->Velocity().y, 0.175f * 9, 0.3f) << "the ground takes its half";
}

TEST(Debris, GlowsWhileItIsHot)
{
    Play play;
    SceneObject::Create("Effects").Add<VoxelDebrisPool>();
    MovingBody &rock = *Throw(VoxelType::Concrete, 1), &white = *Throw(VoxelType::Concrete, 1, true),
               &cold = *Throw(VoxelType::Concrete, 0), &core = *Throw(VoxelType::RobotCore, 1);
    const float ownLight = Voxels::VoxelPalette::Emission(VoxelType::RobotCore).b;
    EXPECT_FLOAT_EQ(Glow(rock).r, 4);
    EXPECT_FLOAT_EQ(Glow(white).g, 0.84f * 4.4f);
    EXPECT_FLOAT_EQ(Glow(cold).r, 0);
    EXPECT_FLOAT_EQ(Glow(core).b, ownLight); // the enemy's purple doesn't glow with heat
    play.Seconds(0.6f);
    EXPECT_FLOAT_EQ(Glow(rock).r, 4);
    EXPECT_LT(Glow(core).b, ownLight * 0.5f);
    play.Seconds(1.2f);
    EXPECT_FLOAT_EQ(Glow(rock).r, 0);
    EXPECT_GT(Glow(white).r, 2);
    play.Seconds(1.7f);
    EXPECT_FLOAT_EQ(Glow(white).r, 0);
}
