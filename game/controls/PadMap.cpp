#include "game/controls/PadMap.h"

#include "game/controls/PadTuning.h"

namespace Korvane::Controls::PadMap {
namespace {

float Held(const PadState& pad, PadButton button) { return pad.Held(button) ? 1.0f : 0.0f; }

} // namespace

Vec3 Thrust(const PadState& pad) { return {pad.move.x, Held(pad, PadButton::LB) - pad.leftTrigger, pad.move.y}; }
float Roll(const PadState& pad) { return Held(pad, PadButton::X) - Held(pad, PadButton::B); }

Vec2 AimRate(Vec2 look)
{
    const float travel = glm::length(look);
    if (travel < 1e-4f)
        return Vec2{0};
    const float rate = std::pow(std::min(travel, 1.0f), PadTuning::Curve) * PadTuning::TurnRate;
    const Vec2 turn = look / travel * rate;
    return {turn.x, PadTuning::InvertY ? turn.y : -turn.y};
}

} // namespace Korvane::Controls::PadMap
