#include "engine/window/Window.h"
#include "tests/Play.h"

#include <gtest/gtest.h>
#include <SDL.h>

using namespace Engine;

namespace {

void Tell(Uint32 type, SDL_Scancode key)
{
    SDL_Event event{};
    event.type = type;
    event.key.keysym.scancode = key;
    SDL_PushEvent(&event);
}

/// Counts the presses of the space bar that `Update` and fixed steps see.
class Listener : public Component {
public:
    int pressed = 0, released = 0, heldFrames = 0, heldSteps = 0;

private:
    void FixedUpdate() override { heldSteps += Input::Held(Key::Space); }
    void Update() override
    {
        pressed += Input::Pressed(Key::Space);
        released += Input::Released(Key::Space);
        heldFrames += Input::Held(Key::Space);
    }
};

} // namespace

TEST(Input, APressIsSeenInOneFrameHoweverManyStepsItHas)
{
    Play play(false, 3.0f / 64);
    Listener& listener = SceneObject::Create("Listener").Add<Listener>();
    play.Frame();

    Tell(SDL_KEYDOWN, SDL_SCANCODE_SPACE);
    play.Frames(2);
    Tell(SDL_KEYDOWN, SDL_SCANCODE_SPACE); // the keyboard repeats a held key
    play.Frames(2);
    Tell(SDL_KEYUP, SDL_SCANCODE_SPACE);
    play.Frames(2);
    EXPECT_EQ(listener.pressed, 1);
    EXPECT_EQ(listener.released, 1);
    EXPECT_EQ(listener.heldFrames, 4);
    EXPECT_EQ(listener.heldSteps, 12);

    listener.pressed = listener.released = listener.heldFrames = 0;
    Tell(SDL_KEYDOWN, SDL_SCANCODE_SPACE);
    Tell(SDL_KEYUP, SDL_SCANCODE_SPACE);
    play.Frames(3);
    EXPECT_EQ(listener.pressed, 1);
    EXPECT_EQ(listener.released, 1);
    EXPECT_EQ(listener.heldFrames, 1);
}

TEST(Input, KeysGoByTheirPlaceOnTheKeyboard)
{
    Play play;
    const std::pair<SDL_Scancode, Key> cases[] = {{SDL_SCANCODE_A, Key::A},           {SDL_SCANCODE_Z, Key::Z},
                                                  {SDL_SCANCODE_1, Key::Digit1},      {SDL_SCANCODE_9, Key::Digit9},
                                                  {SDL_SCANCODE_0, Key::Digit0},      {SDL_SCANCODE_F8, Key::F8},
                                                  {SDL_SCANCODE_KP_2, Key::Numpad2},  {SDL_SCANCODE_KP_9, Key::Numpad9},
                                                  {SDL_SCANCODE_ESCAPE, Key::Escape}, {SDL_SCANCODE_LSHIFT, Key::LeftShift}};
    for (const auto& [theirs, ours] : cases) {
        Tell(SDL_KEYDOWN, theirs);
        play.Frame();
        EXPECT_TRUE(Input::Pressed(ours)) << SDL_GetScancodeName(theirs);
    }
    Tell(SDL_KEYDOWN, SDL_SCANCODE_MUTE);
    play.Frame();
    EXPECT_FALSE(Input::AnyKeyPressed());
}

TEST(Input, ClosingTheWindowEndsTheGameWhateverElseIsOpen)
{
    Play play;
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = SDL_WINDOWEVENT_CLOSE;
    SDL_PushEvent(&event);
    play.Frame();
    EXPECT_TRUE(App::IsQuitting());
}

TEST(Input, LosingTheFocusLetsEverythingGo)
{
    Play play;
    Input::Press(Key::W, true);
    Input::Press(MouseButton::Left, true);
    Input::FeedPad({.connected = true, .leftStick = {0, 1}, .buttons = 1u << PadReading::A});
    Input::FeedTouch({.id = 7});
    play.Frame();
    EXPECT_TRUE(Input::Held(Key::W));

    Window::Focused(false);
    play.Frame();
    EXPECT_FALSE(Input::Held(Key::W));
    EXPECT_FALSE(Input::Held(MouseButton::Left));
    EXPECT_EQ(Input::Pad().leftStick, Vec2(0));
    EXPECT_FALSE(Input::Pad().Has(PadReading::A));
    EXPECT_EQ(Input::Touches().at(0).phase, TouchPoint::Phase::Ended);
    Window::Focused(true);
    play.Frame();
    EXPECT_TRUE(Input::Touches().empty());
}

TEST(Input, MotionAndTextBelongToOneFrame)
{
    Play play;
    Input::FeedText("unasked");
    Input::MoveMouse({3, -2});
    Input::MoveMouse({1, 0});
    Input::TurnWheel(1);
    play.Frame();
    EXPECT_EQ(Input::MouseDelta(), Vec2(4, -2));
    EXPECT_EQ(Input::Wheel(), 1);
    EXPECT_EQ(Input::Text(), "");
    Input::StartText();
    Input::FeedText("é");
    Input::FeedText("l");
    play.Frame();
    EXPECT_EQ(Input::MouseDelta(), Vec2(0));
    EXPECT_EQ(Input::Text(), "él");
    play.Frame();
    EXPECT_EQ(Input::Text(), "");
}

TEST(Input, ATapOfAFingerBeginsAndEndsInFramesOfItsOwn)
{
    Play play;
    using enum TouchPoint::Phase;
    Input::FeedTouch({.id = 1, .position = {5, 5}, .phase = Began});
    Input::FeedTouch({.id = 1, .position = {5, 5}, .phase = Ended});
    play.Frame();
    ASSERT_EQ(Input::Touches().size(), 1u);
    EXPECT_EQ(Input::Touches()[0].phase, Began);
    Input::FeedTouch({.id = 1, .position = {9, 9}, .phase = Began}); // the system uses the finger's number again
    play.Frame();
    ASSERT_EQ(Input::Touches().size(), 2u);
    EXPECT_EQ(Input::Touches()[0].phase, Ended);
    EXPECT_EQ(Input::Touches()[1].phase, Began);
    Input::FeedTouch({.id = 1, .position = {10, 9}, .phase = Moved});
    play.Frame();
    ASSERT_EQ(Input::Touches().size(), 1u);
    EXPECT_EQ(Input::Touches()[0].phase, Moved);
    play.Frame();
    EXPECT_EQ(Input::Touches()[0].phase, Stayed);
}

/// A virtual game controller for SDL.
class PadInput : public testing::Test {
protected:
    static void SetUpTestSuite() // once for all tests: the game lets go of its pads only after `TearDown`
    {
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER), 0) << SDL_GetError();
    }
    static void TearDownTestSuite() { SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER); }
    void SetUp() override
    {
        index =
            SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX, SDL_CONTROLLER_BUTTON_MAX, 0);
        ASSERT_GE(index, 0) << SDL_GetError();
        stick = SDL_JoystickOpen(index);
        play.Frame();
    }
    void TearDown() override
    {
        SDL_JoystickClose(stick);
        SDL_JoystickDetachVirtual(index);
    }
    void Push(SDL_GameControllerAxis axis, float to) { SDL_JoystickSetVirtualAxis(stick, axis, static_cast<Sint16>(to * 32767)); }
    Vec2 LeftStick(Vec2 raw)
    {
        Push(SDL_CONTROLLER_AXIS_LEFTX, raw.x);
        Push(SDL_CONTROLLER_AXIS_LEFTY, -raw.y);
        play.Frame();
        return Input::Pad().leftStick;
    }

    Play play;
    SDL_Joystick* stick = nullptr;
    int index = -1;
};

TEST_F(PadInput, SticksRestAtTheCentreAndStartSmoothly)
{
    EXPECT_EQ(LeftStick({0.1f, 0.1f}), Vec2(0));
    const Vec2 justMoved = LeftStick({0.12f, 0.12f});
    EXPECT_GT(justMoved.x, 0);
    EXPECT_LT(glm::length(justMoved), 0.05f);
    EXPECT_NEAR(justMoved.x, justMoved.y, 1e-4f);
    EXPECT_NEAR(LeftStick({0, 0.55f}).y, 0.5f, 1e-3f);
    EXPECT_NEAR(LeftStick({-0.97f, 0}).x, -1, 1e-5f);
    EXPECT_NEAR(glm::length(LeftStick({1, 1})), 1, 1e-5f);
}

TEST_F(PadInput, ButtonsAndTriggersArePressedForOneFrame)
{
    SDL_JoystickSetVirtualButton(stick, SDL_CONTROLLER_BUTTON_A, 1);
    play.Frame();
    EXPECT_TRUE(Input::Pad().HasPressed(PadReading::A));
    play.Frame();
    EXPECT_TRUE(Input::Pad().Has(PadReading::A));
    EXPECT_FALSE(Input::Pad().HasPressed(PadReading::A));

    const struct {
        float pull;
        bool held, pressed;
    } pulls[] = {{0.3f, false, false}, {0.55f, true, true},  {0.42f, true, false},
                 {0.41f, true, false}, {0.3f, false, false}, {0.45f, false, false}};
    for (const auto& [pull, held, pressed] : pulls) {
        Push(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, pull * 2 - 1); // triggers rest at the far end of their axis
        play.Frame();
        EXPECT_NEAR(Input::Pad().rightTrigger, pull, 1e-3f);
        EXPECT_EQ(Input::Pad().Has(PadReading::RightTriggerPress), held) << pull;
        EXPECT_EQ(Input::Pad().HasPressed(PadReading::RightTriggerPress), pressed) << pull;
    }
}

TEST_F(PadInput, APulledPlugLetsTheButtonsGo)
{
    SDL_JoystickSetVirtualButton(stick, SDL_CONTROLLER_BUTTON_X, 1);
    play.Frame();
    EXPECT_TRUE(Input::Pad().Has(PadReading::X));
    SDL_JoystickDetachVirtual(index);
    play.Frames(2);
    EXPECT_FALSE(Input::Pad().connected);
    EXPECT_FALSE(Input::Pad().Has(PadReading::X));
}
