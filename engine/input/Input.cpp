#include "engine/input/Input.h"

#include "engine/input/InputState.h"

namespace Engine::Input {
namespace {

InputState& State() { return InputState::The(); }
size_t Index(auto key) { return static_cast<size_t>(key); }

/// How far a trigger must be pulled to count as a pressed button; it lets go a little later, so that a finger
/// resting at the edge doesn't chatter.
constexpr float TriggerPress = 0.5f, TriggerRelease = 0.375f;

/// The first finger is the mouse as well, with its left button down. That serves the menus; in flight, where the cursor is
/// locked, a finger is only a finger.
void Point(const TouchPoint& touch)
{
    using enum TouchPoint::Phase;
    std::optional<int64_t>& pointer = State().pointer;
    if (touch.phase == Began && !pointer && !State().cursorLocked) {
        pointer = touch.id;
        Input::Press(MouseButton::Left, true);
    }
    if (pointer != touch.id)
        return;
    Input::PlaceMouse(touch.position);
    if (touch.phase == Ended) {
        pointer.reset();
        Input::Press(MouseButton::Left, false);
    }
}

} // namespace

Event<> AfterInput;

bool Held(Key key) { return State().keys.held[Index(key)]; }
bool Pressed(Key key) { return State().keys.pressed[Index(key)]; }
bool Released(Key key) { return State().keys.released[Index(key)]; }
bool AnyKeyPressed() { return State().keys.pressed.any(); }
bool Held(MouseButton button) { return State().mouseButtons.held[Index(button)]; }
bool Pressed(MouseButton button) { return State().mouseButtons.pressed[Index(button)]; }
bool Released(MouseButton button) { return State().mouseButtons.released[Index(button)]; }
void Swallow(Key key) { State().keys.Swallow(Index(key)); }
void Swallow(MouseButton button) { State().mouseButtons.Swallow(Index(button)); }
Vec2 MouseDelta() { return State().frame.mouse; }
Vec2 MousePosition() { return State().mousePosition; }
float Wheel() { return State().frame.wheel; }
bool IsCursorLocked() { return State().cursorLocked; }
const PadReading& Pad() { return State().pad; }
const std::vector<TouchPoint>& Touches() { return State().touches; }
const std::string& Text() { return State().frame.text; }

void Press(Key key, bool down)
{
    if (key != Key::None)
        State().keys.Set(Index(key), down);
}
void Press(MouseButton button, bool down) { State().mouseButtons.Set(Index(button), down); }
void MoveMouse(Vec2 counts) { State().coming.mouse += counts; }
void PlaceMouse(Vec2 position) { State().comingPosition = position; }
void TurnWheel(float notches) { State().coming.wheel += notches; }

void FeedPad(const PadReading& pad)
{
    InputState& state = State();
    const auto pull = [&](float trigger, PadReading::Button as) {
        return (trigger >= (state.comingPad.Has(as) ? TriggerRelease : TriggerPress) ? 1u : 0u) << as;
    };
    const uint32_t buttons =
        pad.buttons | pull(pad.leftTrigger, PadReading::LeftTriggerPress) | pull(pad.rightTrigger, PadReading::RightTriggerPress);
    for (size_t i = 0; i < PadReading::ButtonCount; ++i)
        state.padButtons.Set(i, buttons >> i & 1);
    state.comingPad = pad;
    state.comingPad.buttons = buttons;
}

void FeedTouch(const TouchPoint& touch)
{
    Point(touch);
    std::vector<InputState::Finger>& fingers = State().fingers;
    const auto known = std::ranges::find_if(
        fingers, [&](const InputState::Finger& finger) { return finger.point.id == touch.id && !finger.lifted; });
    if (touch.phase == TouchPoint::Phase::Began) {
        if (known == fingers.end())
            fingers.push_back({touch});
    } else if (known != fingers.end()) {
        known->moved |= known->point.position != touch.position;
        known->point.position = touch.position;
        known->lifted = touch.phase == TouchPoint::Phase::Ended;
    }
}

void FeedText(const std::string& text)
{
    if (State().wantsText)
        State().coming.text += text;
}

} // namespace Engine::Input
