#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"

#include <string>
#include <vector>

namespace Engine {

/// Keys by where they lie on a US keyboard, whatever is printed on them.
// clang-format off
enum class Key : uint8_t {
    None, A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    Digit0, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    Numpad0, Numpad1, Numpad2, Numpad3, Numpad4, Numpad5, Numpad6, Numpad7, Numpad8, Numpad9, NumpadEnter,
    Escape, Enter, Tab, Space, Backspace, Delete, Insert, Home, End, PageUp, PageDown,
    Left, Right, Up, Down, LeftShift, RightShift, LeftControl, RightControl, LeftAlt, RightAlt,
    Minus, Equals, Comma, Period, Slash, Backslash, Semicolon, Quote, LeftBracket, RightBracket, Backquote,
    Count
};
// clang-format on
enum class MouseButton : uint8_t { Left, Right, Middle, Back, Forward, Count };

/// One gamepad as SDL's database describes it. Sticks have a dead zone with a smooth start; up and right are
/// positive; triggers run 0..1.
struct PadReading {
    // clang-format off
    enum Button : uint16_t {
        A, B, X, Y, View, Guide, Menu, LeftStickPress, RightStickPress, LeftShoulder, RightShoulder,
        DpadUp, DpadDown, DpadLeft, DpadRight, LeftTriggerPress, RightTriggerPress, ButtonCount
    };
    // clang-format on
    bool connected = false;
    Vec2 leftStick{0}, rightStick{0};
    float leftTrigger = 0, rightTrigger = 0;
    uint32_t buttons = 0; ///< one bit a `Button`; a trigger pulled half way counts as one too
    uint32_t pressed = 0; ///< those that went down this frame
    bool Has(Button b) const { return buttons >> b & 1; }
    bool HasPressed(Button b) const { return pressed >> b & 1; }
};

struct TouchPoint {
    enum class Phase { Began, Moved, Stayed, Ended };
    int64_t id = 0;
    Vec2 position{0}; ///< pixels from the top left corner
    Phase phase = Phase::Began;
};

/// Keyboard, mouse, pads and touch. "Pressed" and "released" are true for exactly one rendered frame; fixed steps
/// read what is held. A tap shorter than a frame is held for that frame, so that no shot is lost when frames are long.
namespace Input {

bool Held(Key key);
bool Pressed(Key key);
bool Released(Key key);
bool AnyKeyPressed();
bool Held(MouseButton button);
bool Pressed(MouseButton button);
bool Released(MouseButton button);
/// Swallows the current press: no other code sees it until the key or button is pressed again.
void Swallow(Key key);
void Swallow(MouseButton button);
Vec2 MouseDelta();    ///< counts since the last frame; right and up are positive
Vec2 MousePosition(); ///< pixels from the top left corner
float Wheel();        ///< notches since the last frame; away from the hand is positive

bool IsCursorLocked();
void LockCursor(bool locked); ///< locked: hidden, and only its motion counts

const PadReading& Pad();            ///< the pad used last
void Rumble(float low, float high); ///< both motors of that pad, 0..1, until changed

const std::vector<TouchPoint>& Touches();
float DotsPerInch(); ///< of the screen; 0 when it doesn't say

void StartText(); ///< until then, letter keys are controls, not text
void StopText();
const std::string& Text(); ///< typed this frame, UTF-8; backspace comes as a key
std::string Clipboard();

/// Input of this frame is read, nothing has run yet.
extern Event<> AfterInput;

// What the devices do, for tests and scripted play; it takes effect at the next frame.
void Press(Key key, bool down);
void Press(MouseButton button, bool down);
void MoveMouse(Vec2 counts);
void PlaceMouse(Vec2 position);
void TurnWheel(float notches);
void FeedPad(const PadReading& pad);
void FeedTouch(const TouchPoint& touch);
void FeedText(const std::string& text);

} // namespace Input
} // namespace Engine
