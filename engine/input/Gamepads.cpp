#include "engine/input/Gamepads.h"

#include "engine/core/Log.h"
#include "engine/input/Input.h"

#include <SDL.h>

namespace Engine::Gamepads {
namespace {

/// Worn sticks rest up to here off their centre, and reach no farther than `FullStick`.
constexpr float StickRest = 0.15f, FullStick = 0.95f;
constexpr Uint32 RumbleLimit = 0xFFFF; ///< milliseconds, SDL's longest

struct Gamepad {
    SDL_JoystickID id;
    SDL_GameController* device;
    uint32_t buttons = 0; ///< as the events tell them: a tap may be over before its event is read
};

std::vector<Gamepad> pads;
SDL_JoystickID current = -1;

constexpr PadReading::Button ButtonOf(int theirs)
{
    switch (theirs) {
    case SDL_CONTROLLER_BUTTON_A: return PadReading::A;
    case SDL_CONTROLLER_BUTTON_B: return PadReading::B;
    case SDL_CONTROLLER_BUTTON_X: return PadReading::X;
    case SDL_CONTROLLER_BUTTON_Y: return PadReading::Y;
    case SDL_CONTROLLER_BUTTON_BACK: return PadReading::View;
    case SDL_CONTROLLER_BUTTON_GUIDE: return PadReading::Guide;
    case SDL_CONTROLLER_BUTTON_START: return PadReading::Menu;
    case SDL_CONTROLLER_BUTTON_LEFTSTICK: return PadReading::LeftStickPress;
    case SDL_CONTROLLER_BUTTON_RIGHTSTICK: return PadReading::RightStickPress;
    case SDL_CONTROLLER_BUTTON_LEFTSHOULDER: return PadReading::LeftShoulder;
    case SDL_CONTROLLER_BUTTON_RIGHTSHOULDER: return PadReading::RightShoulder;
    case SDL_CONTROLLER_BUTTON_DPAD_UP: return PadReading::DpadUp;
    case SDL_CONTROLLER_BUTTON_DPAD_DOWN: return PadReading::DpadDown;
    case SDL_CONTROLLER_BUTTON_DPAD_LEFT: return PadReading::DpadLeft;
    case SDL_CONTROLLER_BUTTON_DPAD_RIGHT: return PadReading::DpadRight;
    default: return PadReading::ButtonCount; // paddles and the like: nothing in the game
    }
}

float Axis(SDL_GameController* pad, SDL_GameControllerAxis axis)
{
    return std::max(SDL_GameControllerGetAxis(pad, axis) / 32767.0f, -1.0f);
}

/// The push starts from zero at the edge of the rest zone, whatever its direction, so that fine aim has no step.
Vec2 Stick(SDL_GameController* pad, SDL_GameControllerAxis x, SDL_GameControllerAxis y)
{
    const Vec2 raw{Axis(pad, x), -Axis(pad, y)};
    const float push = glm::length(raw);
    return push <= StickRest ? Vec2{0} : raw / push * Clamp01((push - StickRest) / (FullStick - StickRest));
}

PadReading Read(const Gamepad& pad)
{
    return {.connected = true,
            .leftStick = Stick(pad.device, SDL_CONTROLLER_AXIS_LEFTX, SDL_CONTROLLER_AXIS_LEFTY),
            .rightStick = Stick(pad.device, SDL_CONTROLLER_AXIS_RIGHTX, SDL_CONTROLLER_AXIS_RIGHTY),
            .leftTrigger = Axis(pad.device, SDL_CONTROLLER_AXIS_TRIGGERLEFT),
            .rightTrigger = Axis(pad.device, SDL_CONTROLLER_AXIS_TRIGGERRIGHT),
            .buttons = pad.buttons};
}

bool IsInUse(const PadReading& pad)
{
    return pad.buttons || pad.leftStick != Vec2{0} || pad.rightStick != Vec2{0} ||
           std::max(pad.leftTrigger, pad.rightTrigger) > StickRest;
}

Gamepad* Find(SDL_JoystickID id)
{
    const auto pad = std::ranges::find(pads, id, &Gamepad::id);
    return pad == pads.end() ? nullptr : &*pad;
}

void Show(const Gamepad& pad)
{
    const PadReading reading = Read(pad);
    if (pad.id != current && !IsInUse(reading))
        return;
    if (pad.id != current)
        Rumble(0, 0); // the hands have moved on
    current = pad.id;
    Input::FeedPad(reading);
}

void Plug(int index)
{
    SDL_GameController* device = SDL_GameControllerOpen(index);
    if (!device) {
        Log::Warning("A gamepad could not be opened: {}.", SDL_GetError());
        return;
    }
    const SDL_JoystickID id = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(device));
    if (Find(id))
        return SDL_GameControllerClose(device); // SDL counts how often it was opened
    pads.push_back({id, device});
    if (pads.size() == 1)
        current = id;
    Show(pads.back());
}

void Unplug(SDL_JoystickID id)
{
    Gamepad* pad = Find(id);
    if (!pad)
        return;
    SDL_GameControllerClose(pad->device);
    pads.erase(pads.begin() + (pad - pads.data()));
    if (id != current)
        return;
    current = pads.empty() ? -1 : pads.back().id;
    Input::FeedPad(pads.empty() ? PadReading{} : Read(pads.back()));
}

void Push(const SDL_ControllerButtonEvent& event)
{
    Gamepad* pad = Find(event.which);
    const PadReading::Button button = ButtonOf(event.button);
    if (!pad || button == PadReading::ButtonCount)
        return;
    pad->buttons = (pad->buttons & ~(1u << button)) | (event.state == SDL_PRESSED ? 1u : 0u) << button;
    Show(*pad);
}

} // namespace

void Open()
{
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0)
        Log::Warning("Gamepads cannot be used: {}.", SDL_GetError());
}

void Hear(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_CONTROLLERDEVICEADDED: return Plug(event.cdevice.which);
    case SDL_CONTROLLERDEVICEREMOVED: return Unplug(event.cdevice.which);
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP: return Push(event.cbutton);
    case SDL_CONTROLLERAXISMOTION:
        if (const Gamepad* pad = Find(event.caxis.which))
            Show(*pad);
    }
}

void Close()
{
    for (const Gamepad& pad : pads)
        SDL_GameControllerClose(pad.device);
    pads.clear();
    current = -1;
}

void Rumble(float low, float high)
{
    const auto strength = [](float share) { return static_cast<Uint16>(Clamp01(share) * 0xFFFF); };
    for (const Gamepad& pad : pads)
        if (pad.id == current || (low <= 0 && high <= 0))
            SDL_GameControllerRumble(pad.device, strength(low), strength(high), RumbleLimit);
}

} // namespace Engine::Gamepads
