/*
 * Flies the craft through simulated input and checks speed, turning, the view from the cockpit and
 * collisions. Tests press keys, move the mouse or override the pad, let play run frames, then read
 * the flight controller, the craft's body or the cockpit's pose. Input stays as it was set until a
 * test changes it, so keys are released between cases. ResetPose gives a case a fresh start
 * without a new craft.
 */
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/controls/Pad.h"
#include "game/flight/Attitude.h"
#include "game/flight/Flare.h"
#include "game/flight/ShipFlightController.h"
#include "game/levels/Craft.h"
#include "game/weapons/LaserWeapon.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Controls;
using Korvane::Flight::ShipFlightController;
using Korvane::Flight::Attitude::RollError;

namespace {

/// The real craft in empty space.
class Flight : public testing::Test {
protected:
    Play play;
    SceneObject& craft = Korvane::Levels::PlaceCraft(Zero, NoTurn, false);
    ShipFlightController& flight = *craft.Get<ShipFlightController>();

    // The craft has been through two frames before a test touches it.
    Flight() { play.Frames(2); }
    void Press(std::initializer_list<Key> keys, bool down = true)
    {
        for (const Key key : keys)
            Input::Press(key, down);
    }
    /// Degrees a second about the up axis.
    float YawRate()
    {
        const Quat before = flight.Orientation();
        play.Frames(16);
        // 16 frames are a quarter of a second at 64 frames a second, hence the factor of 4. The
        // angle has no sign, so left and right turns read alike, and it holds only below 180
        // degrees in that time; at 130 a second it is 32.5.
        return Angle(before, flight.Orientation()) * 4;
    }
    // RollError may give no value, which counts as 0 here. A result of 0 therefore doesn't prove
    // that the craft is level, and the test with the nose straight up compares whole orientations
    // instead.
    float Roll() { return std::abs(RollError(flight.Orientation()).value_or(0)); }
};

} // namespace

TEST_F(Flight, SpeedsSettleWhereThePilotExpectsThem)
{
    const struct {
        std::initializer_list<Key> keys;
        float speed;
        Vec3 way;
    } cases[] = {
        {{Key::W}, 22, Forward},
        {{Key::W, Key::LeftShift}, 36.3f, Forward},
        {{Key::W, Key::D}, 22, Normalised({1, 0, 1})}, // no faster at an angle
        {{Key::S, Key::Q, Key::A}, 22, Normalised({-1, -1, -1})},
        {{Key::W, Key::S}, 0, Zero},
    };
    for (const auto& c : cases) {
        flight.ResetPose(Zero, NoTurn);
        Press(c.keys);
        play.Seconds(5);
        // Thrust along several axes must not add up: without a common limit, W and D would give 22
        // × √2 = 31.1, and three keys 38.1.
        EXPECT_NEAR(flight.Speed(), c.speed, 0.02f);
        // For W against S the craft stands still, so this also relies on Normalised turning a zero
        // velocity into Zero.
        EXPECT_LT(glm::distance(Normalised(flight.Velocity()), c.way), 1e-3f);
        Press(c.keys, false);
    }
    flight.ResetPose(Zero, NoTurn);
    play.Hold(Key::W, 5);
    play.Seconds(1);
    // Without thrust the speed decays instead of dropping to zero at once: a second takes 22 down
    // to about a fiftieth.
    EXPECT_NEAR(flight.Speed(), 0.42f, 0.02f);
}

TEST_F(Flight, TurnsAsFastAsKeysAndSticksAsk)
{
    Input::Press(Key::Numpad6, true);
    play.Seconds(1);
    EXPECT_NEAR(YawRate(), 130, 1);
    Input::Press(Key::Numpad6, false);
    play.Seconds(2);
    EXPECT_NEAR(YawRate(), 0, 0.01f);

    Pad::Override = PadState{.look = {0.5f, 0}};
    play.Frames(2);
    // Half a deflection gives about three eighths of the key's 130 degrees a second, not half.
    EXPECT_NEAR(YawRate(), 48.8f, 0.5f);
}

TEST_F(Flight, EachControlTurnsItsOwnWay)
{
    const struct {
        const char* what;
        Key key;
        Vec2 mouse;
        Vec3 axis, goes; ///< the direction in which an axis of the craft points
    } cases[] = {
        {"yaw right", Key::Numpad6, {}, Forward, Right},
        {"yaw left", Key::Numpad4, {}, Forward, Left},
        {"nose down", Key::Numpad8, {}, Forward, Down},
        {"nose up", Key::Numpad2, {}, Forward, Up},
        {"roll left", Key::Z, {}, Right, Up},
        {"roll right", Key::X, {}, Right, Down},
        {"mouse right", Key::None, {200, 0}, Forward, Right},
        {"mouse up", Key::None, {0, 200}, Forward, Up},
    };
    Input::LockCursor(true);
    for (const auto& c : cases) {
        flight.ResetPose(Zero, NoTurn);
        Input::MoveMouse(c.mouse);
        play.Hold(c.key, 0.25f);
        // Each axis starts at right angles to its goal, so the dot product starts at 0. Above 0.2
        // means more than about 11.5 degrees the right way; a turn the wrong way gives a negative
        // value.
        EXPECT_GT(glm::dot(flight.Orientation() * c.axis, c.goes), 0.2f) << c.what;
    }
}

/// Fixed steps come more or less often than frames; the flight must not depend on that.
TEST(FlightAtAnyFrameRate, TheViewFollowsTheMouseInEveryFrameAndFliesOnEvenly)
{
    for (const float rate : {25.0f, 60.0f, 64.0f, 144.0f}) {
        SCOPED_TRACE(rate);
        // Made anew for each rate and gone at the end of the pass, so no rate inherits the craft
        // or the speed of the one before.
        Play play(false, 1 / rate);
        const auto& flight = *Korvane::Levels::PlaceCraft(Zero, NoTurn, false).Get<ShipFlightController>();
        const Transform& eye = flight.cockpit->Pose();
        play.Frames(2);
        Input::LockCursor(true);
        Input::Press(Key::W, true);
        play.Seconds(4);
        for (int i = 0; i < 40; ++i) {
            const Vec3 ahead = eye.Forward(), place = eye.Position();
            Input::MoveMouse({25, 0});
            play.Frame();
            // The whole mouse movement must show in the very frame in which it arrives, even if no
            // fixed step falls into that frame.
            ASSERT_NEAR(Angle(eye.Forward(), ahead), 25 * flight.lookSensitivity, 0.03f) << i;
            // Distance per frame times rate gives the speed the eye sees. At 22 that is 0.88 a
            // frame at 25 Hz and 0.15 at 144 Hz; a view that moved only in fixed steps would
            // alternate between standing still and jumping.
            ASSERT_NEAR(glm::distance(eye.Position(), place) * rate, flight.Speed(), 1) << i;
        }
    }
}

TEST_F(Flight, ATiltLevelsItselfButNotWithTheNoseStraightUp)
{
    flight.ResetPose(Zero, Euler(0, 40, 20));
    play.Seconds(0.07f);
    // Levelling waits a moment: after 0.07 s the roll is still the full 20 degrees.
    EXPECT_NEAR(Roll(), 20, 0.01f);
    play.Seconds(2);
    EXPECT_LT(Roll(), 1.2f);

    flight.ResetPose(Zero, Euler(-90, 0, 0));
    const Quat before = flight.Orientation();
    play.Hold(Key::Numpad5, 1);
    EXPECT_NEAR(Angle(before, flight.Orientation()), 0, 0.1f);
}

TEST_F(Flight, BoostHoldsFromAClickUntilTheStickRests)
{
    Pad::Override = PadState{.move = {0, 1}, .held = PadButton::L3, .pressed = PadButton::L3};
    play.Frame();
    // The click lasted one frame; from here on the deflection alone keeps the boost. It holds at
    // 0.6 and ends at 0.1, and pushing the stick fully again doesn't bring it back without a new
    // click.
    Pad::Override = PadState{.move = {0, 0.6f}};
    play.Seconds(1);
    EXPECT_TRUE(flight.Boosting());
    Pad::Override = PadState{.move = {0, 0.1f}};
    play.Frames(2);
    Pad::Override = PadState{.move = {0, 1}};
    play.Seconds(1);
    EXPECT_FALSE(flight.Boosting());
}

TEST_F(Flight, ABlastThrowsTheCraftFasterThanItFlies)
{
    // 60 is well above the 36.3 of a boost, so a limit on thrust must not cut down speed that
    // comes from outside.
    craft.Get<MovingBody>()->ChangeVelocity({0, 60, 0});
    play.Frame();
    EXPECT_GT(flight.Speed(), 50);
    play.Seconds(3);
    EXPECT_LT(flight.Speed(), 0.1f);
}

TEST_F(Flight, TheCockpitShakesLeansAndComesToRest)
{
    const Transform& eye = flight.cockpit->Pose();
    flight.AddShake(5);
    float widest = 0;
    for (int i = 0; i < 20; ++i) {
        play.Frame();
        // The shake swings about the rest position, so one sample might catch it near zero; the
        // widest of 20 frames is what counts.
        widest = std::max(widest, glm::length(eye.LocalPosition()));
    }
    EXPECT_GT(widest, 0.02f);
    play.Hold(Key::Numpad6, 1.5f);
    EXPECT_LT((eye.LocalRotation() * Right).y, -0.2f) << "leans into a turn to the right";

    flight.ResetPose({1, 2, 3}, Euler(0, 90, 0));
    EXPECT_EQ(eye.LocalPosition(), Zero);
    EXPECT_EQ(flight.Speed(), 0);
    play.Seconds(1);
    EXPECT_LT(glm::distance(craft.Pose().Position(), {1, 2, 3}), 0.001f);
    EXPECT_LT(glm::length(eye.LocalPosition()), 0.05f);
}

TEST_F(Flight, APauseHoldsCraftAndFlareWhereTheyAre)
{
    Press({Key::W, Key::Numpad6, Key::F});
    play.Seconds(0.3f);
    const auto& flare = *FindFirst<Korvane::Flight::Flare>();
    const auto where = [&] {
        return std::array{craft.Pose().Position(), flight.cockpit->Pose().Forward(), flare.Pose().Position()};
    };
    Time::SetScale(0);
    // The pose to compare is taken after one frame at scale 0, so that what this frame still
    // settles isn't mistaken for movement. The 200 frames after it must change nothing, not even
    // by rounding.
    play.Frame();
    const auto before = where();
    play.Frames(200);
    EXPECT_EQ(where(), before);
    Time::SetScale(1);
    play.Seconds(0.1f);
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_GT(glm::distance(where()[i], before[i]), 0.1f) << i;
}

TEST_F(Flight, AnAbsentPilotSteersNothing)
{
    flight.controlsEnabled = false;
    Press({Key::W, Key::Numpad6, Key::H});
    Input::LockCursor(true);
    Input::MoveMouse({300, 0});
    play.Seconds(0.5f);
    // Keys are released before control returns: nothing pressed or moved in the meantime may be
    // made up for later. The last two lines show that H does switch the headlight when the pilot
    // is there.
    Press({Key::W, Key::Numpad6, Key::H}, false);
    flight.controlsEnabled = true;
    play.Seconds(0.5f);
    EXPECT_EQ(flight.Speed(), 0);
    EXPECT_NEAR(Angle(flight.Orientation(), NoTurn), 0, 0.01f);
    EXPECT_TRUE(flight.HeadlightOn());
    play.Hold(Key::H, 0.1f);
    EXPECT_FALSE(flight.HeadlightOn());
}

/// Boosts into a thin wall at many angles while the wall is rebuilt in every frame.
TEST_F(Flight, NoThrustGetsThroughAWall)
{
    SceneObject& level = SceneObject::Create("Level");
    level.Pose().SetPosition({-20, -20, 12});
    const auto solid = [](Int3 c) { return c.z == 0; };
    CellCollider& wall = MakeCells(level, {160, 160, 16}, 0.25f, solid);
    Press({Key::W, Key::LeftShift});
    for (int i = 0; i < 100; ++i) {
        // Ten pitches by ten yaws, each from -54 to 54 in steps of 12: i = 37 gives pitch 30 and
        // yaw -18.
        const float pitch = static_cast<float>(i % 10) * 12 - 54, yaw = static_cast<float>(i / 10) * 12 - 54;
        flight.ResetPose(Zero, Euler(pitch, yaw, 0));
        const Vec3 nose = flight.Orientation() * Forward;
        // The first reset only yields the nose's direction; this one sets the craft 6 before the
        // point (0, 0, 12) of the wall, facing it. At 36.3 it covers 0.57 a frame, more than twice
        // the wall's thickness of 0.25, so a check of end positions alone could miss the wall.
        flight.ResetPose(Vec3{0, 0, 12} - nose * 6.0f, flight.Orientation());
        craft.Get<MovingBody>()->SetVelocity(nose * 36.3f);
        for (int frame = 0; frame < 32; ++frame) {
            wall.Renewed({0, 0, 0}, {159, 159, 15});
            play.Frame();
            ASSERT_LT(craft.Pose().Position().z, 12) << pitch << " " << yaw;
        }
    }
}

/// A knock of the hull reaches the eye softened, stays within the hull, and wears off; thrust reaches it at once.
TEST_F(Flight, TheEyeIsSparedTheHullsKnocks)
{
    MakeCells(SceneObject::Create("Wall"), {64, 64, 4}, 0.25f, [](Int3) { return true; }).Pose().SetPosition({-8, -8, 12});
    const Transform& eye = flight.cockpit->Pose();
    // The bob would move the eye away from the hull too and blur the distances measured below.
    flight.bobAmplitude = 0;
    Input::Press(Key::W, true);
    float hardest = 0, farthest = 0, speed = 0, before = eye.Position().z;
    for (int frame = 0; frame < 128; ++frame) {
        play.Frame();
        const float moved = (eye.Position().z - before) * 64;
        before = eye.Position().z;
        // The greatest loss of speed from one frame to the next, as the eye feels it.
        hardest = std::max(hardest, speed - moved);
        speed = moved;
        const float strays = glm::distance(eye.Position(), craft.Pose().Position());
        farthest = std::max(farthest, strays);
        // A quarter of a second in, the wall is still ahead, so only thrust has acted and the eye
        // must sit exactly with the hull.
        if (frame == 16) {
            EXPECT_LT(strays, 1e-3f);
        }
    }
    EXPECT_LT(hardest, 15); // the hull stops from 20 metres a second
    // The lower bound proves that the eye really lagged behind at the impact; without it, an eye
    // fixed to the hull would pass this check.
    EXPECT_GT(farthest, 0.05f);
    EXPECT_LT(farthest, 0.2f);
    EXPECT_LT(glm::distance(eye.Position(), craft.Pose().Position()), 0.01f);
}

TEST_F(Flight, TheClickThatCapturesTheMouseFiresNothing)
{
    auto& weapon = *craft.GetInChildren<Korvane::Weapons::LaserWeapon>();
    weapon.mode = Korvane::Weapons::LaserWeapon::Mode::Missiles;
    Input::Press(MouseButton::Left, true);
    play.Frames(10);
    EXPECT_TRUE(Input::IsCursorLocked());
    EXPECT_EQ(weapon.MissilesFiredCount, 0);
    // Holding the first click fires nothing for ten frames. The button has to come up for a frame
    // and go down again before a missile leaves.
    Input::Press(MouseButton::Left, false);
    play.Frame();
    Input::Press(MouseButton::Left, true);
    play.Frames(2);
    EXPECT_EQ(weapon.MissilesFiredCount, 1);
}
