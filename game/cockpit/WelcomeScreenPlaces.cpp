/*
 * Sets where the menu's buttons lie, in the units of the menu sheet, and draws the panel that
 * explains the touch controls. Each place is worked out anew at every call from Pad::OnPhone, so
 * nothing is stored and drawing and hit tests that ask here agree.
 */
#include "game/cockpit/WelcomeScreen.h"
#include "game/controls/Pad.h"

/// Where the menu's buttons lie. On a phone they are made for thumbs, and take the room of the pictures and the briefing.
namespace Korvane::Gameplay {
namespace {

Rect Choose(const Rect& desk, const Rect& phone) { return Controls::Pad::OnPhone ? phone : desk; }

/// The place in a row of equals.
Rect InRow(Rect first, float step, int place)
{
    first.x += step * static_cast<float>(place);
    return first;
}

} // namespace

Rect WelcomeScreen::LaunchButton() { return Choose({1270, 776, 300, 76}, {1050, 764, 520, 116}); }
Rect WelcomeScreen::MultiplayerButton() { return Choose({948, 776, 300, 76}, {30, 764, 520, 116}); }
Rect WelcomeScreen::QuitButton() { return Choose({30, 840, 200, 46}, {1330, 16, 240, 78}); }
Rect WelcomeScreen::NewPlanetButton() { return Choose({1270, 24, 300, 62}, {810, 124, 760, 120}); }

Rect WelcomeScreen::PlanetButton(int planet)
{
    // Planets count from 1: on the desk the third starts at 30 + 2 * 104 = 238, which leaves 8
    // units between buttons 96 wide.
    return InRow(Choose({30, 24, 96, 62}, {30, 124, 236, 120}), Controls::Pad::OnPhone ? 260 : 104, planet - 1);
}

Rect WelcomeScreen::ModeButton(int mode)
{
    // Modes count from 0. On the desk the third ends at 924, and a fourth would run into
    // MultiplayerButton at 948.
    return InRow(Choose({250, 776, 214, 56}, {30, 628, 320, 112}), Controls::Pad::OnPhone ? 340 : 230, mode);
}

void WelcomeScreen::DrawTouchHelp() const
{
    constexpr Rect Help{30, 300, 1540, 304};
    constexpr std::string_view Lines[][2] = {
        {"LEFT THUMB", "flies. BOOST lasts until the stick is let go."},
        {"RIGHT THUMB", "aims: drag anywhere, on FIRE as well. It fires by itself at what is in its sights."},
        {"WEAPONS", "Tap the name of one to take it, and again for its next kind."},
        {"SAVE", "Your next drone wakes where you are."},
        {"AIM", "How far the view turns with your thumb."}};
    sheet.Box(Help, MenuSheet::PanelFill, MenuSheet::EdgeMuted, 1.5f);
    sheet.Corners(Help, MenuSheet::UlmecMagenta, 14);
    float y = Help.y + 16;
    // Five rows of 55 end at 590, inside the panel's 604; a sixth would reach over the phone's
    // mode buttons at 628.
    for (const auto& [what, does] : Lines) {
        sheet.Label({Help.x + 26, y, 230, 54}, what, 27, MenuSheet::Gold, Anchor::Left);
        sheet.Label({Help.x + 262, y, Help.width - 280, 54}, does, 27, MenuSheet::Ink, Anchor::Left, false);
        y += 55;
    }
}

} // namespace Korvane::Gameplay
