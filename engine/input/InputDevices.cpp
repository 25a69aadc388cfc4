#include "engine/input/InputDevices.h"

#include "engine/core/Log.h"
#include "engine/input/Gamepads.h"
#include "engine/input/InputState.h"
#include "engine/window/Window.h"

#include <SDL.h>

namespace Engine {
namespace {

InputState& State() { return InputState::The(); }

int focusHandler = 0;

constexpr auto KeyNames = [] {
    std::array<Key, SDL_NUM_SCANCODES> names{};
    const auto row = [&](int first, Key as, int count) {
        for (int i = 0; i < count; ++i)
            names[first + i] = static_cast<Key>(static_cast<int>(as) + i);
    };
    row(SDL_SCANCODE_A, Key::A, 26);
    row(SDL_SCANCODE_1, Key::Digit1, 9);
    row(SDL_SCANCODE_F1, Key::F1, 12);
    row(SDL_SCANCODE_KP_1, Key::Numpad1, 9);
    // clang-format off
    for (const auto& [theirs, ours] : std::initializer_list<std::pair<SDL_Scancode, Key>>{
             {SDL_SCANCODE_0, Key::Digit0}, {SDL_SCANCODE_KP_0, Key::Numpad0}, {SDL_SCANCODE_KP_ENTER, Key::NumpadEnter},
             {SDL_SCANCODE_ESCAPE, Key::Escape}, {SDL_SCANCODE_RETURN, Key::Enter}, {SDL_SCANCODE_TAB, Key::Tab},
             {SDL_SCANCODE_SPACE, Key::Space}, {SDL_SCANCODE_BACKSPACE, Key::Backspace}, {SDL_SCANCODE_DELETE, Key::Delete},
             {SDL_SCANCODE_INSERT, Key::Insert}, {SDL_SCANCODE_HOME, Key::Home}, {SDL_SCANCODE_END, Key::End},
             {SDL_SCANCODE_PAGEUP, Key::PageUp}, {SDL_SCANCODE_PAGEDOWN, Key::PageDown}, {SDL_SCANCODE_LEFT, Key::Left},
             {SDL_SCANCODE_RIGHT, Key::Right}, {SDL_SCANCODE_UP, Key::Up}, {SDL_SCANCODE_DOWN, Key::Down},
             {SDL_SCANCODE_LSHIFT, Key::LeftShift}, {SDL_SCANCODE_RSHIFT, Key::RightShift},
             {SDL_SCANCODE_LCTRL, Key::LeftControl}, {SDL_SCANCODE_RCTRL, Key::RightControl},
             {SDL_SCANCODE_LALT, Key::LeftAlt}, {SDL_SCANCODE_RALT, Key::RightAlt}, {SDL_SCANCODE_MINUS, Key::Minus},
             {SDL_SCANCODE_EQUALS, Key::Equals}, {SDL_SCANCODE_COMMA, Key::Comma}, {SDL_SCANCODE_PERIOD, Key::Period},
             {SDL_SCANCODE_SLASH, Key::Slash}, {SDL_SCANCODE_BACKSLASH, Key::Backslash},
             {SDL_SCANCODE_SEMICOLON, Key::Semicolon}, {SDL_SCANCODE_APOSTROPHE, Key::Quote},
             {SDL_SCANCODE_LEFTBRACKET, Key::LeftBracket}, {SDL_SCANCODE_RIGHTBRACKET, Key::RightBracket},
             {SDL_SCANCODE_GRAVE, Key::Backquote}})
        // clang-format on
        names[theirs] = ours;
    return names;
}();

MouseButton ButtonOf(int theirs)
{
    switch (theirs) {
    case SDL_BUTTON_LEFT: return MouseButton::Left;
    case SDL_BUTTON_RIGHT: return MouseButton::Right;
    case SDL_BUTTON_MIDDLE: return MouseButton::Middle;
    case SDL_BUTTON_X1: return MouseButton::Back;
    case SDL_BUTTON_X2: return MouseButton::Forward;
    default: return MouseButton::Count;
    }
}

void HearMouse(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_MOUSEMOTION:
        if (event.motion.which == SDL_TOUCH_MOUSEID) // a finger, which tells more as such
            return;
        Input::MoveMouse({event.motion.xrel, -event.motion.yrel});
        if (!State().cursorLocked)
            Input::PlaceMouse(Vec2{event.motion.x, event.motion.y} * Window::PixelsAPoint());
        return;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
        const bool down = event.type == SDL_MOUSEBUTTONDOWN;
        const MouseButton button = ButtonOf(event.button.button);
        if (button != MouseButton::Count && event.button.which != SDL_TOUCH_MOUSEID)
            Input::Press(button, down);
        return;
    }
    case SDL_MOUSEWHEEL:
        return Input::TurnWheel(event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.preciseY : event.wheel.preciseY);
    }
}

void HearFinger(const SDL_TouchFingerEvent& finger)
{
    using enum TouchPoint::Phase;
    Input::FeedTouch({.id = finger.fingerId,
                      .position = Vec2{finger.x * Window::Width(), finger.y * Window::Height()},
                      .phase = finger.type == SDL_FINGERDOWN ? Began
                               : finger.type == SDL_FINGERUP ? Ended
                                                             : Moved});
}

void HearWindow(const SDL_WindowEvent& event)
{
    if (Window::Handle() && event.windowID != SDL_GetWindowID(Window::Handle()))
        return; // a hidden window, in which shaders are compiled
    switch (event.event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED: {
        const Vec2 pixels = Vec2{event.data1, event.data2} * Window::PixelsAPoint();
        return Window::Resized(Round(pixels.x), Round(pixels.y));
    }
    case SDL_WINDOWEVENT_MINIMIZED: return Window::Hidden(true);
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED:
    case SDL_WINDOWEVENT_SHOWN: return Window::Hidden(false);
    case SDL_WINDOWEVENT_FOCUS_GAINED: return Window::Focused(true);
    case SDL_WINDOWEVENT_FOCUS_LOST: return Window::Focused(false);
    case SDL_WINDOWEVENT_CLOSE: return Window::CloseSoon(); // SDL itself asks for that only when no hidden one is left
    }
}

void Hear(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_QUIT: return Window::CloseSoon();
    case SDL_WINDOWEVENT: return HearWindow(event.window);
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        if (event.key.repeat) // or a swallowed key would come back while it is held
            return;
        return Input::Press(KeyNames[event.key.keysym.scancode], event.type == SDL_KEYDOWN);
    case SDL_TEXTINPUT: return Input::FeedText(event.text.text);
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: return HearFinger(event.tfinger);
    default: HearMouse(event); Gamepads::Hear(event);
    }
}

} // namespace

namespace InputDevices {

void Open(bool headless)
{
    State() = {};
    SDL_InitSubSystem(SDL_INIT_EVENTS); // without a display, nobody else has
    focusHandler = Window::FocusChanged.Add([](bool focused) {
        if (!focused)
            State().LetGo();
    });
    if (!headless)
        Gamepads::Open();
    Input::StopText(); // SDL begins with it on
}

void Hear()
{
    for (SDL_Event event; SDL_PollEvent(&event);)
        Engine::Hear(event);
}

void Read()
{
    Hear();
    State().BeginFrame();
    Log::Guard("What follows the input", [] { Input::AfterInput(); });
}

void Close()
{
    Window::FocusChanged.Remove(focusHandler);
    Input::LockCursor(false);
    Gamepads::Close();
    SDL_QuitSubSystem(SDL_INIT_EVENTS);
}

} // namespace InputDevices

namespace Input {

void LockCursor(bool locked)
{
    if (locked == State().cursorLocked)
        return;
    State().cursorLocked = locked;
    if (Window::Handle())
        SDL_SetRelativeMouseMode(locked ? SDL_TRUE : SDL_FALSE);
}

void Rumble(float low, float high) { Gamepads::Rumble(low, high); }

float DotsPerInch()
{
    float dots = 0;
    const int display = Window::Handle() ? SDL_GetWindowDisplayIndex(Window::Handle()) : -1;
    return display >= 0 && SDL_GetDisplayDPI(display, &dots, nullptr, nullptr) == 0 ? dots : 0;
}

void StartText()
{
    State().wantsText = true;
    if (Window::Handle())
        SDL_StartTextInput();
}

void StopText()
{
    State().wantsText = false;
    if (Window::Handle())
        SDL_StopTextInput();
}

std::string Clipboard()
{
    if (!Window::Handle())
        return "";
    const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
    return text ? text.get() : "";
}

} // namespace Input
} // namespace Engine
