#include "game/debugtools/FlyCamera.h"

#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/LooseBody.h"
#include "game/levels/Craft.h"
#include "game/levels/SandboxBootstrap.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using Korvane::DebugTools::FlyCamera;

TEST(FlyCamera, FliesWhileTheGameStandsStill)
{
    Play play;
    SceneObject& object = SceneObject::Create("Camera");
    object.Add<FlyCamera>();
    play.Frame();
    Time::SetScale(0);
    const struct {
        std::initializer_list<Key> keys;
        Vec3 moved;
    } cases[] = {
        {{Key::W}, {0, 0, 6}},
        {{Key::W, Key::LeftShift}, {0, 0, 24}},
        {{Key::D, Key::E}, Vec3{1, 1, 0} * (6 / std::sqrt(2.0f))},
        {{Key::A, Key::D}, Zero},
    };
    for (const auto& c : cases) {
        object.Pose().SetPosition(Zero);
        for (const Key key : c.keys)
            Input::Press(key, true);
        play.Frames(64);
        for (const Key key : c.keys)
            Input::Press(key, false);
        EXPECT_LT(glm::distance(object.Pose().Position(), c.moved), 0.01f);
        play.Frame();
    }
    Time::SetScale(1);
}

TEST(FlyCamera, StopsAtWallsButNotAtLoosePieces)
{
    Play play(false, 0.3f); // long frames too
    SceneObject& level = SceneObject::Create("Level");
    level.Pose().SetPosition({-10, -10, 10});
    MakeCells(level, {80, 80, 4}, 0.25f, [](Int3 c) { return c.z == 0; });
    SceneObject& piece = SceneObject::Create("Piece");
    piece.Pose().SetPosition({0, 0, 5});
    piece.Add<BoxCollider>().Set(Zero, {6, 6, 1});
    piece.Add<LooseBody>().gravity = false;
    SceneObject& object = SceneObject::Create("Camera");
    auto& camera = object.Add<FlyCamera>();
    play.Frame();
    Input::Press(Key::LeftShift, true);
    play.Hold(Key::W, 9);
    EXPECT_NEAR(object.Pose().Position().z, 10 - camera.collisionRadius, 0.01f);
    EXPECT_FALSE(camera.IsInsideGeometry());
}

TEST(FlyCamera, FliesInALevelWithoutACraftAndGoesBackToItsStart)
{
    constexpr Vec3 Start{0, 0, -1.5f};
    Play play;
    const Transform& camera = Korvane::Levels::PlaceFreeCamera(Start, NoTurn, false).Pose();
    SceneObject::Create("Level").Add<Korvane::Sandbox::SandboxBootstrap>().layout =
        Korvane::Sandbox::SandboxBootstrap::Layout::TunnelPrototype;
    play.Frames(2);
    play.Hold(Key::W, 0.5f);
    EXPECT_GT(glm::distance(camera.Position(), Start), 1);
    play.Hold(Key::F5, 0.05f);
    EXPECT_EQ(camera.Position(), Start);
    EXPECT_TRUE(play.Complaints().empty());
}
