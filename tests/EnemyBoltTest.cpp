#include "game/enemies/EnemyBolt.h"
#include "engine/core/Settings.h"
#include "engine/physics/SweptBody.h"
#include "engine/render/Light.h"
#include "game/pilot/Difficulty.h"
#include "game/pilot/PlayerVitals.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Gameplay;

namespace {

int LightsOn()
{
    return static_cast<int>(
        std::ranges::count_if(FindAll<PointLight>(), [](const PointLight* light) { return light->IsActive(); }));
}

} // namespace

TEST(EnemyBolt, BitesWallsInTwoPlacesAFrameAndLeavesNoLightOn)
{
    Play play;
    auto& wall = WallAt(3, 8);
    const int whole = wall.SolidCount;
    int carves = 0;
    Korvane::Voxels::VoxelWorld::Carving.Add([&](auto&&...) { ++carves; });
    play.Frame();
    for (int i = 0; i < 12; ++i)
        EnemyBolt::Fire({i * 0.7f - 4, 0, 0}, Forward, 100, 5, nullptr, 0);
    EXPECT_EQ(LightsOn(), 10);
    play.Frames(6);
    EXPECT_EQ(carves, 2);
    EXPECT_LT(wall.SolidCount, whole);
    EXPECT_EQ(LightsOn(), 0);
    EnemyBolt::Fire(Zero, Back, 100, 5, nullptr, 1);
    EXPECT_EQ(LightsOn(), 1); // spent bolts gave their lights back
    EnemyBolt::ClearAll();
    EXPECT_EQ(LightsOn(), 0);
    Korvane::Voxels::VoxelWorld::Carving.Clear();
}

TEST(EnemyBolt, HurtsThePilotAndNotItsShooter)
{
    Play play;
    VoxelDroneAI& shooter = DroneAt(Zero);
    SceneObject& craft = SceneObject::Create("Craft");
    craft.SetLayer(Korvane::KorvaneLayers::Player);
    craft.Pose().SetPosition({0, 0, 12});
    craft.Add<SweptBody>().gravity = false;
    auto& pilot = craft.Add<PlayerVitals>();
    play.Frame();
    EnemyBolt::Fire(Zero, Forward, 46, 7, &shooter.Object(), 0.3f, true);
    play.Seconds(0.5f);
    EXPECT_EQ(pilot.Shield, 93);
    EXPECT_EQ(pilot.LastHitFrom, Zero);
    EXPECT_EQ(shooter.Object().Get<Korvane::Voxels::VoxelWorld>()->SolidCount, 512);
}

TEST(Difficulty, QuickensBolts)
{
    Play play;
    const struct {
        int stored;
        float speed;
    } cases[] = {{-1, 55.08f}, {0, 55.08f}, {1, 77.112f}, {2, 99.144f}, {7, 99.144f}};
    for (const auto& c : cases) {
        Settings::SetInt("korvane.difficulty", c.stored);
        EXPECT_NEAR(Difficulty::EnemyBoltSpeed(50), c.speed, 0.001f) << c.stored;
    }
}
