/*
 * Turns what devices and scripts have written since the last frame into one steady picture.
 * BeginFrame moves it into the members a frame reads; LetGo clears only the incoming side, so what
 * was held still shows until the next BeginFrame.
 */
#include "engine/input/InputState.h"

#include <utility>

namespace Engine {

InputState& InputState::The()
{
    static InputState state;
    return state;
}

void InputState::BeginFrame()
{
    keys.BeginFrame();
    mouseButtons.BeginFrame();
    padButtons.BeginFrame();

    frame = std::exchange(coming, {});
    mousePosition = comingPosition;
    pad = comingPad;
    // Taken from the switches, not from `comingPad`, so a press shorter than a frame still shows.
    pad.buttons = static_cast<uint32_t>(padButtons.held.to_ulong());
    pad.pressed = static_cast<uint32_t>(padButtons.pressed.to_ulong());

    // A finger that came and went within one frame is seen to begin now and to end in the next.
    touches.clear();
    for (Finger& finger : fingers) {
        using enum TouchPoint::Phase;
        finger.point.phase = finger.fresh ? Began : finger.lifted ? Ended : finger.moved ? Moved : Stayed;
        finger.fresh = finger.moved = false;
        touches.push_back(finger.point);
    }
    std::erase_if(fingers, [](const Finger& finger) { return finger.point.phase == TouchPoint::Phase::Ended; });
}

void InputState::LetGo()
{
    keys.LetGo();
    mouseButtons.LetGo();
    padButtons.LetGo();
    // Sticks return to rest, yet the pad stays connected.
    comingPad = {.connected = comingPad.connected};
    pointer.reset();
    for (Finger& finger : fingers)
        finger.lifted = true;
}

} // namespace Engine
