/*
 * Holds the line drawing of the craft in two views and the rules for showing damage on it. Outline
 * hands out the lines, Lit, Ink, Zone and Alarm turn the share that is left into dashes and
 * colours, and Place and RingAngle turn the direction of a hit into a point or an angle on the
 * drawing. The drawings have their origin in the hull and y downwards. Front sets x against
 * height; the other view sets x against z, so it looks along the vertical with the nose at the
 * top.
 */
#include "game/cockpit/ShipSchematic.h"

#include "game/cockpit/HoloCanvas.h"

#include <numbers>

namespace Korvane::Gameplay::ShipSchematic {
namespace {

// The first corner comes again at the end, since a polyline doesn't close itself.
Polyline Box(float x0, float y0, float x1, float y1) { return {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}, {x0, y0}}; }

Polyline Circle(Vec2 centre, float r, int pieces)
{
    Polyline circle;
    // Runs up to and including pieces, so 8 pieces give 9 points and the last meets the first.
    for (int i = 0; i <= pieces; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(pieces);
        circle.push_back(centre + r * Vec2{std::cos(angle), std::sin(angle)});
    }
    return circle;
}

// Left and right mirror each other about x = 0; a part changed on one side needs its twin changed
// too.
const std::vector<Polyline> Front = {
    // hull with its sensor, bolts and canopy
    {{-10, -16}, {10, -16}, {16, -10}, {16, 10}, {10, 16}, {-10, 16}, {-16, 10}, {-16, -10}, {-10, -16}},
    Circle({0, 0}, 6.5f, 12),
    Box(-9, -9, -6, -6),
    Box(6, -9, 9, -6),
    Box(-9, 6, -6, 9),
    Box(6, 6, 9, 9),
    {{-11, -16}, {-7, -22}, {7, -22}, {11, -16}},
    // antennas
    {{-9, -22}, {-9, -38}},
    {{9, -22}, {9, -38}},
    // rotors on their arms, upper pair and lower pair
    {{-15, -8}, {-26, -13}},
    {{15, -8}, {26, -13}},
    {{-48, -17}, {-24, -17}, {-22, -13}, {-24, -9}, {-48, -9}, {-50, -13}, {-48, -17}},
    {{24, -17}, {48, -17}, {50, -13}, {48, -9}, {24, -9}, {22, -13}, {24, -17}},
    {{-16, 4}, {-27, 8}},
    {{16, 4}, {27, 8}},
    {{-46, 5}, {-26, 5}, {-24, 8}, {-26, 11}, {-46, 11}, {-48, 8}, {-46, 5}},
    {{26, 5}, {46, 5}, {48, 8}, {46, 11}, {26, 11}, {24, 8}, {26, 5}},
    // guns
    Box(-25, 1, -17, 13),
    Circle({-21, 4.2f}, 2.2f, 8),
    Circle({-21, 9.8f}, 2.2f, 8),
    Box(17, 1, 25, 13),
    Circle({21, 4.2f}, 2.2f, 8),
    Circle({21, 9.8f}, 2.2f, 8),
    // missile tubes
    Box(-12, 16, 12, 23),
    Circle({-8.5f, 19.5f}, 1.8f, 8),
    Circle({-2.8f, 19.5f}, 1.8f, 8),
    Circle({2.8f, 19.5f}, 1.8f, 8),
    Circle({8.5f, 19.5f}, 1.8f, 8),
};

const std::vector<Polyline> Side = {
    // hull, nose, deck and tail
    {{-10, -30}, {10, -30}, {15, -22}, {15, 16}, {11, 30}, {-11, 30}, {-15, 16}, {-15, -22}, {-10, -30}},
    {{-8, -30}, {-5, -35}, {5, -35}, {8, -30}},
    Box(-8, -20, 8, 14),
    Box(-4, -13, 4, -4),
    Box(-9, 30, 9, 36),
    // rotors on their arms
    {{-14, -16}, {-24, -22}},
    {{14, -16}, {24, -22}},
    {{-14, 13}, {-24, 20}},
    {{14, 13}, {24, 20}},
    Circle({-34, -25}, 14, 16),
    Circle({-34, -25}, 4, 8),
    Circle({34, -25}, 14, 16),
    Circle({34, -25}, 4, 8),
    Circle({-34, 24}, 14, 16),
    Circle({-34, 24}, 4, 8),
    Circle({34, 24}, 14, 16),
    Circle({34, 24}, 4, 8),
    // guns
    Box(-22, -28, -15, -14),
    {{-20, -28}, {-20, -46}},
    {{-17, -28}, {-17, -46}},
    Box(15, -28, 22, -14),
    {{17, -28}, {17, -46}},
    {{20, -28}, {20, -46}},
};

} // namespace

// A view into the lists above, not a copy; they live as long as the program.
std::span<const Polyline> Outline(View view) { return view == View::Front ? Front : Side; }

// Rounds up, so a small remainder still lights a dash, while 0 lights none. The 0.001 absorbs
// rounding: a product of 3.0001 gives 3 dashes, not 4.
int Lit(float left) { return Ceil(Clamp01(left) * Dashes - 0.001f); }

// Red is asked first, so it wins where both tests hold.
Color Ink(float left, Color healthy) { return InRed(left) ? HoloCanvas::Red : InYellow(left) ? Yellow : healthy; }

// Unlike Ink, this colours dash by dash: once the share is low, the first RedDashes are red and
// the rest yellow.
Color Zone(int dash, float left) { return !InYellow(left) ? HoloCanvas::Blue : dash < RedDashes ? HoloCanvas::Red : Yellow; }

Color Alarm(Color c, float left, float time)
{
    constexpr float Hertz = 5, Flash = 1.9f, Pause = 0.22f;
    if (!InRed(left))
        return c;
    // Five beats a second, bright in the first half and dim in the second: 0.25 s is beat 1.25, a
    // flash, and 0.35 s is 1.75, a pause. Alpha is kept.
    const float beat = Hertz * time;
    return {Vec3(c) * (beat - std::floor(beat) < 0.5f ? Flash : Pause), c.a};
}

Vec2 Place(const HitMark& mark, View view, bool& far)
{
    const bool front = view == View::Front;
    // Set when the hit came from the side turned away from the viewer. The limits lie below zero,
    // so a hit from straight aside still counts as near.
    far = front ? mark.dir.z < -0.3f : mark.dir.y < -0.5f;
    return front ? Vec2{26 * mark.dir.x + mark.front.x, mark.front.y - 30 * mark.dir.y}
                 : Vec2{32 * mark.dir.x + mark.side.x, mark.side.y - 32 * mark.dir.z};
}

bool RingAngle(const HitMark& mark, View view, float& angle)
{
    const float up = view == View::Front ? mark.dir.y : mark.dir.z;
    // For y downwards: 0 is right, and a hit from straight above in the picture gives minus a
    // quarter turn.
    angle = std::atan2(-up, mark.dir.x);
    // 0.0625 is 0.25 squared. A direction with no more than that across the picture points almost
    // along the line of sight, so its angle would mean little, and the caller learns this from
    // false.
    return mark.dir.x * mark.dir.x + up * up > 0.0625f;
}

} // namespace Korvane::Gameplay::ShipSchematic
