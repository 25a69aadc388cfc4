#include "engine/gui/Gui.h"

#include "engine/gui/GlyphAtlas.h"
#include "engine/gui/Glyphs.h"
#include "engine/gui/GuiPass.h"
#include "engine/gui/TextLines.h"
#include "engine/render/Texture.h"
#include "engine/window/Window.h"

namespace Engine::Gui {
namespace {

using GuiPass::Vertex;

uint32_t Ink(Color color)
{
    color *= GuiPass::CurrentPen().tint;
    uint32_t ink = 0;
    for (int channel = 0; channel < 4; ++channel)
        ink |= static_cast<uint32_t>(Clamp01(color[channel]) * 255 + 0.5f) << channel * 8;
    return ink;
}

/// An upright quad: the part `uv` of a texture, `from` its upper left corner.
GuiPass::Corners Upright(const Rect& area, Vec2 from, Vec2 to, uint32_t ink)
{
    const float right = area.x + area.width, bottom = area.y + area.height;
    return {Vertex{{area.x, area.y}, from, ink}, Vertex{{right, area.y}, {to.x, from.y}, ink}, Vertex{{right, bottom}, to, ink},
            Vertex{{area.x, bottom}, {from.x, to.y}, ink}};
}

/// Draws what lies within `clip`.
void Letter(const Rect& area, Vec2 texel, const Rect& clip, uint32_t ink, float texelsAPixel)
{
    const Vec2 low = glm::max(Vec2{area.x, area.y}, Vec2{clip.x, clip.y});
    const Vec2 high = glm::min(Vec2{area.x + area.width, area.y + area.height}, Vec2{clip.x + clip.width, clip.y + clip.height});
    if (low.x >= high.x || low.y >= high.y)
        return;
    const Vec2 corner{area.x, area.y};
    GuiPass::AddFromAtlas(Upright({low.x, low.y, high.x - low.x, high.y - low.y}, texel + (low - corner) * texelsAPixel,
                                  texel + (high - corner) * texelsAPixel, ink));
}

void Line(std::string_view text, Vec2 pen, const TextStyle& style, const Rect& clip, uint32_t ink)
{
    while (!text.empty()) {
        const Glyph& glyph = Glyphs::Find(Glyphs::Next(text), style.size, style.bold);
        if (glyph.size.x > 0) {
            const Vec2 texel = glyph.uvMin * Vec2{GlyphAtlas::Width, Glyphs::AtlasHeight()};
            const float texels = (glyph.uvMax.x - glyph.uvMin.x) * GlyphAtlas::Width;
            const Rect area{pen.x + glyph.offset.x, pen.y - glyph.offset.y - glyph.size.y, glyph.size.x, glyph.size.y};
            Letter(area, texel, clip, ink, texels / glyph.size.x);
        }
        pen.x += glyph.advance;
    }
}

constexpr float Rounding = 0.01f; ///< pixels: text as wide as it was measured needs no second line
std::vector<TextLine> lines;      ///< of the text at hand

Rect ToPixels(const Rect& points)
{
    const float scale = Scale();
    return {points.x * scale, points.y * scale, points.width * scale, points.height * scale};
}

TextStyle ToPixels(TextStyle style)
{
    style.size = Round(static_cast<float>(style.size) * Scale());
    return style;
}

void PixelBox(const Rect& area, Color color)
{
    GuiPass::AddFromAtlas(Upright(area, GlyphAtlas::White, GlyphAtlas::White, Ink(color)));
}

} // namespace

void Box(const Rect& points, Color color) { PixelBox(ToPixels(points), color); }

void Edge(const Rect& points, Color color, float thickness)
{
    const Rect area = ToPixels(points);
    thickness = std::max(std::round(thickness * Scale()), 1.0f); // the same on all sides
    const float inner = std::max(area.height - 2 * thickness, 0.0f);
    PixelBox({area.x, area.y, area.width, thickness}, color);
    PixelBox({area.x, area.y + area.height - thickness, area.width, thickness}, color);
    PixelBox({area.x, area.y + thickness, thickness, inner}, color);
    PixelBox({area.x + area.width - thickness, area.y + thickness, thickness, inner}, color);
}

void TurnedBox(const Rect& points, float degrees, Vec2 pivot, Color color)
{
    const Rect area = ToPixels(points);
    pivot *= Scale();
    // Sides fade over one pixel. The ends of a thin box stay hard: it is a piece of a line, and the next piece joins here.
    const Vec2 half = Vec2{area.width, area.height} * 0.5f;
    const bool line = area.width > 2 * area.height;
    const Vec2 inner = glm::max(half - Vec2{line ? 0.0f : 0.5f, 0.5f}, Vec2{0});
    const Vec2 outer = half + Vec2{line ? 0.0f : 0.5f, 0.5f};
    color.a *= std::min(area.height, 1.0f);
    const uint32_t ink = Ink(color), faded = ink & 0x00FFFFFF;

    const float angle = glm::radians(degrees), c = std::cos(angle), s = std::sin(angle);
    const Vec2 arm = Vec2{area.x, area.y} + half - pivot;
    const auto corner = [&](Vec2 reach, int which, uint32_t with) {
        constexpr Vec2 Signs[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
        const Vec2 p = arm + reach * Signs[which & 3];
        return Vertex{pivot + Vec2{p.x * c - p.y * s, p.x * s + p.y * c}, GlyphAtlas::White, with};
    };
    GuiPass::AddFromAtlas({corner(inner, 0, ink), corner(inner, 1, ink), corner(inner, 2, ink), corner(inner, 3, ink)});
    for (int side = 0; side < 4; side += line ? 2 : 1)
        GuiPass::AddFromAtlas(
            {corner(outer, side, faded), corner(outer, side + 1, faded), corner(inner, side + 1, ink), corner(inner, side, ink)});
}

void Picture(const Rect& points, const std::shared_ptr<Texture>& texture, Fit fit, Color tint)
{
    const Rect area = ToPixels(points);
    if (!texture || area.width <= 0 || area.height <= 0)
        return;
    const Vec2 room{area.width, area.height};
    const Vec2 scales = room / Vec2(texture->Size());
    Rect place = area;
    Vec2 margin{0}; ///< share of the picture that is cut off on each side
    if (fit == Fit::Inside) {
        const Vec2 size = Vec2(texture->Size()) * std::min(scales.x, scales.y);
        place = {area.x + (room.x - size.x) / 2, area.y + (room.y - size.y) / 2, size.x, size.y};
    } else if (fit == Fit::Fill) {
        margin = (Vec2{1} - scales / std::max(scales.x, scales.y)) * 0.5f;
    }
    GuiPass::Add(Upright(place, margin, Vec2{1} - margin, Ink(tint)), texture);
}

void Label(const Rect& points, std::string_view text, const TextStyle& asked)
{
    if (text.empty() || asked.size <= 0)
        return;
    const Rect area = ToPixels(points);
    const TextStyle style = ToPixels(asked);
    BreakLines(text, style, style.wrap ? area.width + Rounding : 0, lines);
    const float column = static_cast<float>(static_cast<int>(style.anchor) % 3) / 2;
    const float row = static_cast<float>(static_cast<int>(style.anchor) / 3) / 2;
    const float lineHeight = Glyphs::LineHeight(style.size);
    const float height = lineHeight * static_cast<float>(lines.size());
    const Rect everywhere{-1e6f, -1e6f, 2e6f, 2e6f};
    const uint32_t ink = Ink(style.color);

    // Letters stand on whole pixels, or they blur.
    float baseLine = std::round(area.y + (area.height - height) * row) + Glyphs::Ascent(style.size);
    for (const TextLine& line : lines) {
        Line(line.text, {std::round(area.x + (area.width - line.width) * column), baseLine}, style,
             style.clip ? area : everywhere, ink);
        baseLine += lineHeight;
    }
}

Vec2 Measure(std::string_view text, const TextStyle& asked, float wrapWidth)
{
    const TextStyle style = ToPixels(asked);
    BreakLines(text, style, wrapWidth > 0 ? wrapWidth * Scale() + Rounding : 0, lines);
    float width = 0;
    for (const TextLine& line : lines)
        width = std::max(width, line.width);
    return Vec2{width, Glyphs::LineHeight(style.size) * static_cast<float>(lines.size())} / Scale();
}

void SetDepth(int depth) { GuiPass::CurrentPen().depth = depth; }
void SetTint(Color tint) { GuiPass::CurrentPen().tint = tint; }
float Width() { return static_cast<float>(Window::Width()) / Scale(); }
float Height() { return static_cast<float>(Window::Height()) / Scale(); }
void SetScale(float pixelsAPoint) { GuiPass::CurrentPen().scale = pixelsAPoint; }

float Scale()
{
    const float asked = GuiPass::CurrentPen().scale;
    return asked > 0 ? asked : std::max(1.0f, std::min(Window::Height() / Lines, Window::Width() / 640.0f));
}

} // namespace Engine::Gui
