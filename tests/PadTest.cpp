#include "game/controls/Pad.h"
#include "game/controls/PadMap.h"
#include "game/controls/PadRumble.h"
#include "game/controls/PadTuning.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Controls;

namespace {

constexpr uint32_t Bit(PadReading::Button button) { return 1u << button; }

} // namespace

TEST(Pad, TouchIsASecondPad)
{
    Play play;
    Input::FeedPad({.connected = true, .leftStick = {1, 0}, .leftTrigger = 0.08f, .buttons = Bit(PadReading::A)});
    Pad::Touch = PadState{.move = {0, 1}, .held = PadButton::A | PadButton::LB, .pressed = PadButton::A};
    play.Frame();
    const PadState both = Pad::State();
    EXPECT_NEAR(both.move.x, std::sqrt(0.5f), 1e-5f);
    EXPECT_NEAR(both.move.y, std::sqrt(0.5f), 1e-5f);
    EXPECT_EQ(both.leftTrigger, 0);
    EXPECT_EQ(both.pressed, PadButton::A);
    EXPECT_TRUE(both.Held(PadButton::LB));
    Pad::Touch.reset();
}

TEST(Pad, ASwallowedButtonStaysHiddenUntilItComesUp)
{
    Play play;
    const PadReading held{.connected = true, .leftTrigger = 0.6f, .buttons = Bit(PadReading::A)};
    Input::FeedPad(held);
    play.Frame();
    EXPECT_TRUE(Pad::State().Pressed(PadButton::A | PadButton::Menu));
    EXPECT_EQ(Pad::State().leftTrigger, 0.6f);

    Pad::Swallow(PadButton::A | PadButton::LT);
    for (int frame = 0; frame < 3; ++frame, play.Frame()) {
        EXPECT_FALSE(Pad::State().Held(PadButton::A)) << frame;
        EXPECT_FALSE(Pad::State().Pressed(PadButton::A)) << frame;
        EXPECT_EQ(Pad::State().leftTrigger, 0) << frame;
    }
    Input::FeedPad({.connected = true});
    play.Frame();
    Input::FeedPad(held);
    play.Frame();
    EXPECT_TRUE(Pad::State().Pressed(PadButton::A));
    EXPECT_EQ(Pad::State().leftTrigger, 0.6f);
}

TEST(Pad, KnowsWhatThePilotHoldsInHand)
{
    Play play;
    const auto after = [&](auto&& input) {
        input();
        play.Frame();
        return Pad::UsingPad();
    };
    EXPECT_FALSE(after([] { Input::FeedPad({.connected = true, .leftStick = {0, 0.4f}}); }));
    EXPECT_TRUE(after([] { Input::FeedPad({.connected = true, .leftTrigger = 0.6f}); }));
    Input::FeedPad({.connected = true});
    EXPECT_TRUE(after([] { Input::MoveMouse({3, 0}); }));
    EXPECT_FALSE(after([] { Input::MoveMouse({0, 5}); }));
    EXPECT_TRUE(after([] { Input::FeedPad({.connected = true, .buttons = Bit(PadReading::View)}); }));
    EXPECT_EQ(Pad::Hint("M", "VIEW", "MAP"), "VIEW");
    EXPECT_FALSE(after([] { Input::Press(Key::W, true); }));
}

TEST(Pad, SticksAndButtonsFlyTheCraft)
{
    const auto near = [](Vec2 a, Vec2 b) { return glm::length(a - b) < 0.01f; };
    EXPECT_TRUE(near(PadMap::AimRate({0, 1}), {0, -170}));
    EXPECT_TRUE(near(PadMap::AimRate({0.5f, 0}), {48.82f, 0}));
    EXPECT_EQ(PadMap::AimRate({0, 0}), Vec2(0));
    PadTuning::InvertY = true;
    EXPECT_TRUE(near(PadMap::AimRate({0, 1}), {0, 170}));
    PadTuning::InvertY = false;

    EXPECT_EQ(PadMap::Thrust({.move = {0.5f, 1}, .leftTrigger = 0.25f}), Vec3(0.5f, -0.25f, 1));
    EXPECT_EQ(PadMap::Thrust({.held = PadButton::LB}), Vec3(0, 1, 0));
    EXPECT_EQ(PadMap::Roll({.held = PadButton::X}), 1); // to the left
}

TEST(Pad, ShakesOnlyWhileInUse)
{
    Play play;
    PadRumble::Set(1.1f);
    EXPECT_EQ(PadRumble::Last, Vec2(0)); // the pilot uses the keyboard
    Input::FeedPad({.connected = true, .buttons = Bit(PadReading::A)});
    play.Frame();
    PadRumble::Set(1.1f);
    EXPECT_NEAR(PadRumble::Last.x, 0.605f, 1e-5f);
    EXPECT_NEAR(PadRumble::Last.y, 0.385f, 1e-5f);
    PadRumble::Set(0.01f);
    EXPECT_EQ(PadRumble::Last, Vec2(0));
}
