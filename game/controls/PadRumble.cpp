#include "game/controls/PadRumble.h"

#include "engine/core/Hooks.h"
#include "engine/input/Input.h"
#include "game/controls/Pad.h"
#include "game/controls/PadTuning.h"

namespace Korvane::Controls::PadRumble {
namespace {

void Send(Vec2 levels)
{
    const Vec2 change = levels - Last;
    if (glm::dot(change, change) < 1e-10f)
        return;
    Last = levels;
    Input::Rumble(levels.x, levels.y);
}

} // namespace

Vec2 Levels(float shake)
{
    constexpr float Noticeable = 0.02f;
    return shake < Noticeable ? Vec2{0} : Vec2{Clamp01(shake * 0.55f), Clamp01(shake * 0.35f)};
}

void Set(float shake) { Send(PadTuning::Vibration && Pad::UsingPad() && Focused ? Levels(shake) : Vec2{0}); }
void Stop() { Send(Vec2{0}); }

void StopOnQuit()
{
    Hooks::AtLoad(0, [] { Focused = true; });
    Hooks::AtQuit(Stop);
}

} // namespace Korvane::Controls::PadRumble
