#pragma once
#include "engine/input/Input.h"

#include <bitset>
#include <optional>

namespace Engine {

/// A row of things that go down and up: what has happened since the last frame, and what this frame sees of it.
template <size_t Count> class Switches {
public:
    using Bits = std::bitset<Count>;

    void Set(size_t which, bool toDown)
    {
        if (toDown && !down[which])
            wentDown.set(which);
        down[which] = toDown;
    }
    void LetGo() { down.reset(); }
    void Swallow(size_t which) { down[which] = held[which] = pressed[which] = false; }
    void BeginFrame()
    {
        const Bits before = held;
        held = down | wentDown;
        pressed = wentDown;
        released = before & ~held;
        wentDown.reset();
    }

    Bits held, pressed, released; ///< in this frame

private:
    Bits down, wentDown;
};

/// All that `Input` tells. Devices and scripts write it at any time; it shows at the next frame.
struct InputState {
    Switches<static_cast<size_t>(Key::Count)> keys;
    Switches<static_cast<size_t>(MouseButton::Count)> mouseButtons;
    Switches<PadReading::ButtonCount> padButtons;

    struct Motion {
        Vec2 mouse{0};
        float wheel = 0;
        std::string text;
    };
    Motion frame, coming;
    Vec2 mousePosition{0}, comingPosition{0};
    PadReading pad, comingPad;

    struct Finger {
        TouchPoint point;
        bool fresh = true, moved = false, lifted = false;
    };
    std::vector<Finger> fingers;
    std::vector<TouchPoint> touches;
    std::optional<int64_t> pointer; ///< the finger that is the mouse as well

    bool wantsText = false, cursorLocked = false;

    static InputState& The();
    void BeginFrame();
    void LetGo(); ///< of every key and button, as when the window loses the focus
};

} // namespace Engine
