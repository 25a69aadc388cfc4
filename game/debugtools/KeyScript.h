#pragma once
#include "engine/input/Input.h"

#include <string_view>
#include <vector>

namespace Korvane::DebugTools {

/// Keys held one group after the other, written as "W+Shift:2.5,Mouse1:0.1". "Touch90x75" is a finger at 90 % of the window's
/// width and 75 % of its height. Plays them on the real input devices.
class KeyScript {
public:
    /// Throws std::invalid_argument naming what it doesn't know.
    static KeyScript Parse(std::string_view text);

    void Play(float seconds); ///< call every frame with the time since the start
    float Length() const;

private:
    struct Group {
        std::vector<Engine::Key> keys;
        std::vector<Engine::MouseButton> buttons;
        std::vector<Engine::Vec2> fingers; ///< shares of the window
        float seconds = 0;
    };
    void Hold(const Group& group, bool down);

    std::vector<Group> groups;
    int held = -1;
};

} // namespace Korvane::DebugTools
