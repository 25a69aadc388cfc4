#include "game/cockpit/TouchControls.h"
#include "engine/core/Settings.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Camera.h"
#include "game/common/Focus.h"
#include "game/controls/Pad.h"
#include "game/enemies/VoxelDroneAI.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Controls;

namespace {

/// Thumbs on a screen of exactly one pixel a unit.
class Touch : public testing::Test {
protected:
    using Phase = TouchPoint::Phase;

    void SetUp() override
    {
        TouchControls::OnPhone = true;
        controls = &SceneObject::Create("TouchControls").Add<TouchControls>();
        play.Frame();
    }
    void TearDown() override
    {
        TouchControls::OnPhone = false;
        Korvane::Focus::Take(Korvane::Focus::MatchMenu, false);
    }
    /// `fromLowerLeft` as the layout counts: upwards.
    PadState Finger(int64_t id, Vec2 fromLowerLeft, Phase phase)
    {
        Input::FeedTouch({.id = id, .position = {fromLowerLeft.x, 1080 - fromLowerLeft.y}, .phase = phase});
        play.Frame();
        return Pad::State();
    }

    Play play{false, 1.0f / 64, 1920, 1080};
    TouchControls* controls = nullptr;
};

constexpr Vec2 Stick{220, 220}, Fire{1710, 230}, Slower{1530, 1020}, Faster{1810, 1020}, Menu{110, 1020}, Open{1300, 700};

} // namespace

TEST_F(Touch, TheStickFollowsTheThumbToItsRim)
{
    EXPECT_NEAR(Finger(1, Stick + Vec2{0, 45}, Phase::Began).move.y, 0.5f, 1e-4f);
    const PadState far = Finger(1, Stick + Vec2{500, 0}, Phase::Moved);
    EXPECT_NEAR(far.move.x, 1, 1e-5f);
    EXPECT_NEAR(far.move.y, 0, 1e-5f);
    EXPECT_EQ(Finger(1, Stick, Phase::Ended).move, Vec2(0));
}

TEST_F(Touch, FiresAndAimsWhileTheOtherThumbFlies)
{
    Finger(1, Stick + Vec2{0, 90}, Phase::Began);
    const PadState both = Finger(2, Fire, Phase::Began);
    EXPECT_EQ(both.held, PadButton::RT);
    EXPECT_NEAR(both.move.y, 1, 1e-5f);
    Finger(2, Fire + Vec2{-400, 0}, Phase::Moved); // an inch on a screen that doesn't know its density
    EXPECT_NEAR(Pad::TouchLookDegrees.x, -100, 1e-3f);
    EXPECT_EQ(Finger(2, Fire, Phase::Ended).held, PadButton::None);
    Pad::TouchLookDegrees = Vec2{0};
}

TEST_F(Touch, ButtonsSpeakAsThePadsDo)
{
    const struct {
        Vec2 at;
        PadButton button;
        bool tap;
        float leftTrigger;
    } cases[] = {{{130, 410}, PadButton::LB, false, 0}, {{300, 410}, PadButton::None, false, 1},
                 {Fire, PadButton::RT, false, 0},       {{1710, 85}, PadButton::Y, true, 0},
                 {{1520, 150}, PadButton::RB, true, 0}, {{1710, 400}, PadButton::A, true, 0},
                 {Menu, PadButton::Menu, true, 0},      {Open, PadButton::None, false, 0}};
    for (const auto& [at, button, tap, leftTrigger] : cases) {
        const PadState first = Finger(1, at, Phase::Began);
        EXPECT_EQ(first.held, button) << at.x;
        EXPECT_EQ(first.pressed, tap ? button : PadButton::None) << at.x;
        EXPECT_EQ(first.leftTrigger, leftTrigger) << at.x;
        play.Frame();
        EXPECT_EQ(Pad::State().held, tap ? PadButton::None : button) << at.x;
        Finger(1, at, Phase::Ended);
    }
}

TEST_F(Touch, AimSpeedStaysInItsLimitsAndIsKept)
{
    const auto tap = [&](Vec2 at) {
        Finger(1, at, Phase::Began);
        Finger(1, at, Phase::Ended);
    };
    tap(Slower);
    EXPECT_EQ(controls->aimDegreesPerInch, 90);
    for (int i = 0; i < 30; ++i)
        tap(Faster);
    EXPECT_EQ(controls->aimDegreesPerInch, 330);
    EXPECT_EQ(SceneObject::Create("Next run").Add<TouchControls>().aimDegreesPerInch, 330);
    Settings::SetFloat(TouchControls::AimPref, 9999);
    EXPECT_EQ(SceneObject::Create("Strange file").Add<TouchControls>().aimDegreesPerInch, 330);
}

TEST_F(Touch, AMenuTakesTheFingersOffTheCraft)
{
    Finger(1, Stick + Vec2{0, 90}, Phase::Began);
    Finger(2, Fire, Phase::Began);
    Korvane::Focus::Take(Korvane::Focus::MatchMenu, true);
    EXPECT_EQ(Finger(2, Open, Phase::Moved).move, Vec2(0));
    EXPECT_FALSE(Pad::Touch);
    EXPECT_EQ(Pad::TouchLookDegrees, Vec2(0));
    Korvane::Focus::Take(Korvane::Focus::MatchMenu, false);
    play.Frame();
    EXPECT_EQ(Pad::State().held, PadButton::None) << "a finger from before the menu fires no shot";
}

TEST_F(Touch, FiresByItselfAtADroneInTheSights)
{
    Camera& eye = SceneObject::Create("Eye").Add<Camera>();
    eye.main = true;
    SceneObject& drone = SceneObject::Create("Drone");
    drone.Add<Gameplay::VoxelDroneAI>().bodyRadius = 0.8f;
    play.Frame();
    const std::pair<Vec3, bool> cases[] = {
        {{0, 0, 80}, false}, {{1.5f, 0, 30}, true}, {{3, 0, 30}, false}, {{0, 0, -5}, false}, {{0, 0, 30}, true}};
    for (const auto& [at, seen] : cases) {
        drone.Pose().SetPosition(at);
        EXPECT_EQ(controls->EnemyInSights(), seen) << at.x << ' ' << at.z;
    }
    SceneObject& wall = SceneObject::Create("Wall");
    wall.Pose().SetPosition({0, 0, 15});
    wall.Add<BoxCollider>().Set({0, 0, 0}, {4, 4, 1});
    EXPECT_FALSE(controls->EnemyInSights());
}

TEST(TouchControls, StayAwayFromTheDesktop)
{
    Play play;
    play.Frame();
    EXPECT_EQ(FindFirst<TouchControls>(), nullptr);
    EXPECT_FALSE(Pad::Touch);
}
