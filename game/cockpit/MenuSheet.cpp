#include "game/cockpit/MenuSheet.h"

#include "engine/window/Window.h"
#include "game/cockpit/PhoneLayout.h"
#include "game/controls/Pad.h"

namespace Korvane::Gameplay {

void MenuSheet::Layout(Vec2 place)
{
    const Vec2 screen{Window::Width(), Window::Height()};
    scale = std::min(screen.x / Size.x, screen.y / Size.y);
    origin = (screen - Size * scale) * place;
}

void MenuSheet::BeginDrawing(int depth)
{
    Layout();
    Gui::SetScale(1);
    Gui::SetDepth(depth);
}

Rect MenuSheet::R(const Rect& r) const
{
    return {origin.x + r.x * scale, origin.y + r.y * scale, r.width * scale, r.height * scale};
}

Rect MenuSheet::WholeScreen() { return {0, 0, static_cast<float>(Window::Width()), static_cast<float>(Window::Height())}; }

void MenuSheet::Fill(const Rect& screen, Color c)
{
    const float x = std::round(screen.x), y = std::round(screen.y);
    Gui::Box(
        {x, y, std::max(std::round(screen.x + screen.width) - x, 1.0f), std::max(std::round(screen.y + screen.height) - y, 1.0f)},
        c);
}

void MenuSheet::Frame(const Rect& r, Color edge, float width) const
{
    const Rect area = R(r);
    const float x = std::round(area.x), y = std::round(area.y);
    Gui::Edge({x, y, std::round(area.x + area.width) - x, std::round(area.y + area.height) - y}, edge,
              std::max(1.0f, width * scale));
}

void MenuSheet::Box(const Rect& r, Color fill, Color edge, float width) const
{
    Fill(R(r), fill);
    Frame(r, edge, width);
}

void MenuSheet::Corners(const Rect& r, Color c, float length) const
{
    const Rect area = R(r);
    const float arm = std::max(4.0f, length * scale), thick = std::max(1.5f, 2.5f * scale);
    const float right = area.x + area.width, bottom = area.y + area.height;
    for (const float x : {area.x, right - arm})
        for (const float y : {area.y, bottom - thick})
            Fill({x, y, arm, thick}, c);
    for (const float x : {area.x, right - thick}) {
        Fill({x, area.y + thick, thick, arm - thick}, c);
        Fill({x, bottom - arm, thick, arm - thick}, c);
    }
}

void MenuSheet::Label(const Rect& r, std::string_view text, float size, Color c, Anchor anchor, bool bold, bool wrap) const
{
    constexpr float Smallest = 8; // pixels; smaller text is unreadable. On a phone this grows with the density of pixels
    const float least = Controls::Pad::OnPhone ? Smallest * scale * Size.y / PhoneLayout::Lines : Smallest;
    Gui::Label(R(r), text,
               {.size = Round(std::max(least, scale * size)), .bold = bold, .anchor = anchor, .wrap = wrap, .color = c});
}

void MenuSheet::Panel(const Rect& r, std::string_view title, Color titleColor, Color corners) const
{
    Box(r, PanelFill, EdgeMuted, 1.5f);
    Corners(r, corners, 14);
    Fill(R({r.x + 2, r.y + 2, r.width - 4, 38}), {0.025f, 0.06f, 0.12f, 0.88f});
    Label({r.x + 20, r.y + 7, r.width - 40, 28}, title, 18, titleColor, Anchor::Left);
}

void MenuSheet::Key(float x, float y, float width, std::string_view key, std::string_view does, KeyStyle style) const
{
    struct Look {
        Color fill, edge, does;
    };
    static constexpr Look Looks[] = {
        {KeyIdleFill, EdgeMuted, Dim}, {KeyMoveFill, Cyan, Dim}, {KeyCombatFill, UlmecMagenta * 0.85f, Gold}};
    const Look& look = Looks[static_cast<int>(style)];
    Box({x, y, width, 46}, look.fill, look.edge, 1.5f);
    Label({x, y + 3, width, 24}, key, 17, White);
    Label({x, y + 26, width, 17}, does, 12, look.does, Anchor::Centre, false);
}

} // namespace Korvane::Gameplay
