/*
 * Runs the title picture on two clocks and draws it from them. Begin sets both to zero, Advance
 * moves them on, and Skip or the end of the hold starts the second one, which times the wipe. Draw
 * changes nothing: backdrop, sparkles and title are worked out from the clocks alone, with t as
 * the share of the wipe that is done.
 */
#include "game/cockpit/WelcomeSplash.h"

#include "engine/render/Texture.h"
#include "game/controls/Pad.h"

#include <numbers>

namespace Korvane::Gameplay {
namespace {

constexpr Color Cyan = MenuSheet::Cyan, Magenta = MenuSheet::UlmecMagenta;

} // namespace

// ---- Its course -----------------------------------------------------------------------------------------------------

void WelcomeSplash::Begin()
{
    // The picture is kept for the next Begin; if loading gave none, the next Begin tries again.
    if (!picture)
        picture = Texture::Load("Welcome/splash");
    active = picture != nullptr;
    closing = false;
    elapsed = closeElapsed = 0;
}

void WelcomeSplash::Advance(float seconds)
{
    if (!active)
        return;
    seconds = std::max(seconds, 0.0f);
    // This clock runs on during the wipe too, because the title's entrance and floating and the
    // sparkles still read it.
    elapsed += seconds;
    // Untouched, the wipe starts after 0.55 + 2.1 = 2.65 seconds. Its own clock first counts in
    // the call after that.
    if (!closing && elapsed >= EnterSeconds + HoldSeconds)
        Skip();
    else if (closing)
        closeElapsed += seconds;
    if (closeElapsed >= WipeSeconds)
        active = closing = false;
}

void WelcomeSplash::Skip()
{
    // A second call during the wipe must not set its clock back to zero.
    if (active && !closing) {
        closing = true;
        closeElapsed = 0;
    }
}

void WelcomeSplash::Press()
{
    // A press in the first 0.12 seconds is taken for the one that opened the screen. Within 0.18
    // seconds of the wipe's start, a further press counts as the same one and doesn't cut the wipe
    // short.
    constexpr float StillThatOfTheStart = 0.12f, SameImpatience = 0.18f; // seconds
    if (!active || elapsed <= StillThatOfTheStart)
        return;
    if (!closing)
        Skip();
    else if (closeElapsed > SameImpatience)
        active = closing = false;
}

// ---- Its picture ----------------------------------------------------------------------------------------------------

void WelcomeSplash::Draw(const MenuSheet& sheet) const
{
    const float t = closing ? Clamp01(closeElapsed / WipeSeconds) : 0;
    DrawBackdrop(sheet, t);
    DrawSparkles(sheet, t);
    DrawTitle(sheet, t);
    if (t > 0 && t < 1) {
        // The bright bar across the middle thins from 14 units to 2 and is strongest halfway
        // through the wipe.
        const float height = 14 - 12 * t;
        sheet.Fill(sheet.R({0, 450 - height / 2, MenuSheet::Size.x, height}),
                   MenuSheet::Faded(Lerp(Magenta, Color{1}, 0.45f), 0.85f * std::sin(std::numbers::pi_v<float> * t)));
    }
    constexpr float HintFrom = 0.35f;
    if (!closing && elapsed > HintFrom)
        sheet.Label({0, 826, 1600, 28},
                    Controls::Pad::Hint("PRESS ANY KEY OR CLICK TO CONTINUE", "PRESS A OR START TO CONTINUE", "TAP TO CONTINUE"),
                    16, MenuSheet::Faded(Cyan, 0.45f + 0.35f * std::sin(4.5f * elapsed)));
}

/// Strips draw aside by turns to the right and to the left, those in the middle first.
void WelcomeSplash::DrawBackdrop(const MenuSheet& sheet, float t) const
{
    constexpr Color Night{0.007f, 0.011f, 0.028f, 1};
    constexpr int Strips = 18;
    const auto [x, y, width, height] = MenuSheet::WholeScreen();
    if (t <= 0)
        return MenuSheet::Fill(MenuSheet::WholeScreen(), Night);
    for (int i = 0; i < Strips; ++i) {
        // Both edges are rounded down by the same formula, so a strip ends exactly where the next
        // begins, without gap or overlap. The last one takes what is left.
        const float top = std::floor(height / Strips * static_cast<float>(i));
        const float bottom = i == Strips - 1 ? height : std::floor(height / Strips * static_cast<float>(i + 1));
        const float fromMiddle = std::abs(2 * ((static_cast<float>(i) + 0.5f) / Strips - 0.5f));
        // The outermost strips have fromMiddle 0.94, so they start at t = 0.32 and finish at 0.98,
        // just before the wipe ends. The two in the middle are through by 0.68.
        const float gone = Smooth((t - 0.34f * fromMiddle) / 0.66f);
        // The extra 5% takes a strip fully off the screen a little before `gone` reaches 1.
        const float aside = gone * width * 1.05f, left = width - aside;
        if (gone >= 0.999f || left <= 0.5f)
            continue;
        const bool toRight = i % 2 == 0;
        const float edge = std::max(2.0f, 4 * sheet.Scale());
        MenuSheet::Fill({toRight ? aside : 0, top, left, bottom - top}, Night);
        MenuSheet::Fill({toRight ? aside : left - edge, top, edge, bottom - top},
                        MenuSheet::Faded(toRight ? Cyan : Magenta, 0.95f * (1 - gone)));
    }
}

void WelcomeSplash::DrawSparkles(const MenuSheet& sheet, float t) const
{
    const float fade = (1 - t) * (1 - t);
    for (int i = 0; i < 28; ++i) {
        const float number = static_cast<float>(i), speed = static_cast<float>(14 * (i % 5) + 18); // units a second
        // Sparkles keep no state: index and time give the place. They drift left, and the wipe
        // sweeps them back to the right.
        const float way = static_cast<float>(373 * i % 1560 + 20) - speed * elapsed + 6 * speed * t;
        // Rounding down also wraps negative values: -10 becomes the sheet's width less 10.
        const float x = way - std::floor(way / MenuSheet::Size.x) * MenuSheet::Size.x;
        const float side = static_cast<float>(2 * (i % 3) + 2);
        const Color color = i % 4 == 0 ? Magenta : i % 2 ? MenuSheet::Ink : Cyan;
        MenuSheet::Fill(sheet.R({x, static_cast<float>(229 * i % 860 + 20), side, side}),
                        MenuSheet::Faded(color, fade * (0.28f + 0.45f * (0.5f + 0.5f * std::sin(3.1f * elapsed + number)))));
    }
}

/// It comes closer out of two colours that meet, then floats, and parts again while it goes.
void WelcomeSplash::DrawTitle(const MenuSheet& sheet, float t) const
{
    constexpr Vec2 Middle{800, 424}, Half{590, 332};
    // The entrance slows toward its end: at half of EnterSeconds `here` is already 0.875.
    const float a = 1 - t, fade = a * a, coming = 1 - Clamp01(elapsed / EnterSeconds), here = 1 - coming * coming * coming;
    const float size = 1.16f - 0.16f * here + 0.26f * t * t;
    // The corner follows from the size, so the picture grows about Middle; the floating dies down
    // as `a` goes to 0.
    const Vec2 corner = Middle - Half * size + a * Vec2{3.5f * std::sin(1.4f * elapsed), 7 * std::sin(2.3f * elapsed)};
    const auto draw = [&](float aside, Color tint) {
        Gui::Picture(sheet.R({corner.x + aside, corner.y, 2 * Half.x * size, 2 * Half.y * size}), picture, Gui::Fit::Inside,
                     tint);
    };
    const float apart = 14 * t + 20 * (1 - here);
    if (apart > 0.5f) {
        draw(-apart, MenuSheet::Faded(Cyan, 0.28f * fade * here));
        draw(apart, MenuSheet::Faded(Magenta, 0.28f * fade * here));
    }
    draw(0, {1, 1, 1, fade * here});
}

} // namespace Korvane::Gameplay
