#include "game/cockpit/HoloCanvas.h"

#include "engine/core/Time.h"
#include "engine/gui/Font.h"
#include "engine/gui/GlyphAtlas.h"
#include "engine/gui/Glyphs.h"
#include "engine/render/Material.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/Texture.h"
#include "engine/window/Window.h"
#include "game/cockpit/PhoneLayout.h"
#include "game/controls/Pad.h"

namespace Korvane::Gameplay {
namespace {

constexpr int SmallFont = 32, LargeFont = 72; // the two sizes in which letters are kept
constexpr float SmallFontUpTo = 30;           // pixels

constexpr float OuterEdge = 640, PanelHeight = 256; // of the panels: units from the sheet's middle, and there

constexpr float SoftEdge = 5; // pixels by which a line's glow reaches beyond it

/// The brightness of the beam that draws the hologram: it wavers, and dips for an instant every few seconds.
float Flicker(float time)
{
    constexpr float DipEvery = 5.3f, DipFrom = 2.3f, DipUntil = 2.36f;
    const float since = time - DipEvery * std::floor(time / DipEvery);
    return (0.97f + 0.03f * std::sin(31 * time) * std::sin(7.3f * time)) * (since > DipFrom && since < DipUntil ? 0.84f : 1);
}

/// The share of a text that stands to the left of its place.
float ShareBefore(HoloCanvas::Align align)
{
    return align == HoloCanvas::Align::Left ? 0 : align == HoloCanvas::Align::Right ? 1 : 0.5f;
}

/// All characters that the hologram uses, so that none has to be rasterised in the middle of a fight.
void WarmFont()
{
    std::string_view signs = " !\"#$%&'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_`abcdefghijklmnopqrstuvwxyz{|}~"
                             "·°²³—–…→←↑↓×±";
    while (!signs.empty()) {
        const char32_t sign = Glyphs::Next(signs);
        Glyphs::FindDistances(sign, SmallFont);
        Glyphs::FindDistances(sign, LargeFont);
    }
}

} // namespace

HoloCanvas::HoloCanvas()
    : ink{Mesh::Create("Hologram"), Material::Create("Korvane/Hologram", "Hologram")},
      glow{Mesh::Create("Hologram Glow"), Material::Create("Korvane/HologramGlow", "Hologram Glow")},
      map{Mesh::Create("Hologram Map"), Material::Create("Korvane/HologramMap", "Hologram Map")}
{
    constexpr size_t Vertices = 8192;
    ink.vertices.reserve(Vertices);
    ink.tris.reserve(2 * Vertices);
    WarmFont();
}

void HoloCanvas::Begin(const Camera& eye)
{
    cam = eye;
    size = {Window::Width(), Window::Height()};
    constexpr float Readable = 0.62f, MostGrowth = 1.6f; // pixels for a unit, and how much the panels may grow for it
    if (Controls::Pad::OnPhone) {
        sheetScale = PhoneLayout::Scale(size);
        scale = PhoneLayout::Growth * sheetScale;
        panelsAt = {size.x / 2 - PhoneLayout::Aside(size) - PhoneLayout::PanelMargin * sheetScale,
                    PhoneLayout::PanelTop * sheetScale + PanelHeight / 2 * scale - size.y / 2};
    } else {
        sheetScale = std::min(size.y / 900, size.x / 1360);
        scale = std::max(sheetScale, std::min(Readable, MostGrowth * sheetScale));
        const float growth = scale / sheetScale; // in small windows they grow inwards from the screen's sides
        panelsAt = {size.x / 2 - (size.x / 2 - OuterEdge * sheetScale) / (growth * growth), 0};
    }
    edgeGlow = hitGlow = Color{0};
    noise = 0;
    flicker = Flicker(Time::Now());
    for (Drawing* drawing : {&ink, &glow, &map}) {
        drawing->vertices.clear();
        drawing->tris.clear();
    }
}

// ---- Places -------------------------------------------------------------------------------------------------------------

Vec2 HoloCanvas::At(Layer l, float u, float v, float height) const
{
    constexpr float Bottom = 450; // of the sheet, from its middle
    // Both panels are walls of a corridor that runs away from the pilot: c is how far to the side a point appears.
    const auto wall = [&](float inwards, float side) {
        const float c = 1 / (inwards * (0.00079044106f / PanelSize) + 1 / OuterEdge);
        return Centre() + Vec2{side * (panelsAt.x + (c - OuterEdge) * scale),
                               panelsAt.y + (v / PanelSize - 0.5f) * PanelHeight / OuterEdge * c * scale};
    };
    switch (l) {
    case Layer::Left: return wall(u, -1);
    case Layer::Right: return wall(PanelSize - u, 1);
    case Layer::Radar: {
        const float d = 1 / (v * 0.0018f + 1);
        const float bottom = Controls::Pad::OnPhone ? size.y / 2 : Bottom * sheetScale;
        return Centre() + Vec2{u * d * scale, bottom + ((325 - height) * d - Bottom) * scale};
    }
    default: return {u, v};
    }
}

// ---- Drawing ------------------------------------------------------------------------------------------------------------

uint32_t HoloCanvas::Add(Drawing& to, Vec2 px, Color c, Vec2 ab, Kind kind, float reach)
{
    to.vertices.push_back({{px.x / size.x * 2 - 1, 1 - px.y / size.y * 2}, c, {ab, static_cast<float>(kind)}, reach});
    return static_cast<uint32_t>(to.vertices.size()) - 1;
}

/// As bright as its panel is now. Faint ink is lifted, or it would be lost before a lit wall.
uint32_t HoloCanvas::AddInk(Vec2 px, Color c, Vec2 ab, Kind kind, Layer l, float reach)
{
    c.a *= (1.7f - 0.7f * std::min(c.a, 1.0f)) * flicker * panels[static_cast<int>(l)];
    return Add(ink, px, c, ab, kind, reach);
}

void HoloCanvas::Quad(Drawing& to, uint32_t a, uint32_t b, uint32_t c, uint32_t d)
{
    to.tris.insert(to.tris.end(), {a, b, c, a, c, d});
}

void HoloCanvas::LinePx(Vec2 a, Vec2 b, float width, Color c, Layer l)
{
    const Vec2 way = b - a;
    const float length = glm::length(way);
    if (!(length >= 0.01f))
        return;
    const float half = std::max(width / 2, 0.5f), edge = half + SoftEdge;
    const Vec2 across = Vec2{-way.y, way.x} * (edge / length);
    Quad(ink, AddInk(a - across, c, {-edge, half}, Kind::Line, l), AddInk(a + across, c, {edge, half}, Kind::Line, l),
         AddInk(b + across, c, {edge, half}, Kind::Line, l), AddInk(b - across, c, {-edge, half}, Kind::Line, l));
}

void HoloCanvas::Line(Layer l, float u0, float v0, float u1, float v1, Color c, float width, float alpha)
{
    LinePx(At(l, u0, v0), At(l, u1, v1), scale * width, Fade(c, alpha), l);
}

void HoloCanvas::Path(Layer l, Color c, float width, float alpha, std::span<const Vec2> points)
{
    for (size_t i = 1; i < points.size(); ++i)
        Line(l, points[i - 1].x, points[i - 1].y, points[i].x, points[i].y, c, width, alpha);
}

void HoloCanvas::Arc(Layer l, float u, float v, float r, float from, float to, Color c, float width, float alpha)
{
    const int pieces = std::clamp(Ceil(std::abs(to - from) / 6), 2, 60);
    const auto at = [&](int i) {
        const float angle = glm::radians(from + (to - from) * static_cast<float>(i) / static_cast<float>(pieces));
        return Vec2{u + r * std::sin(angle), v + r * std::cos(angle)};
    };
    Vec2 last = at(0);
    for (int i = 1; i <= pieces; ++i) {
        const Vec2 next = at(i);
        Line(l, last.x, last.y, next.x, next.y, c, width, alpha);
        last = next;
    }
}

void HoloCanvas::Shade(Vec2 a, Vec2 b, Vec2 c, Vec2 d, Color color, float alphaAB, float alphaCD, Layer l)
{
    const Color first = Fade(color, alphaAB), last = Fade(color, alphaCD);
    Quad(ink, AddInk(a, first, {}, Kind::Fill, l), AddInk(b, first, {}, Kind::Fill, l), AddInk(c, last, {}, Kind::Fill, l),
         AddInk(d, last, {}, Kind::Fill, l));
}

void HoloCanvas::Fill(Layer l, float u, float v, float w, float h, Color c, float alpha)
{
    Shade(At(l, u, v), At(l, u + w, v), At(l, u + w, v + h), At(l, u, v + h), c, alpha, alpha, l);
}

void HoloCanvas::RectPx(float x, float y, float w, float h, Color c, Layer l)
{
    Shade({x, y}, {x + w, y}, {x + w, y + h}, {x, y + h}, c, 1, 1, l);
}

void HoloCanvas::Text(Layer l, float u, float v, std::string_view s, float em, Color c, Align align, float alpha)
{
    if (align != Align::Left)
        u -= ShareBefore(align) * Measure(s, em);
    Write(l, l, u, v, s, em, scale * em, Fade(c, alpha));
}

void HoloCanvas::TextPx(Vec2 at, std::string_view s, float pixels, Color c, Align align, Layer owner)
{
    const float width = Measure(s, pixels), left = at.x - ShareBefore(align) * width;
    if (width > 0)
        Smoke({left + width / 2, at.y}, {0.65f * width + 2 * pixels, 1.1f * pixels}, 0.7f * std::min(2 * c.a, 1.0f), owner);
    Write(Layer::Flat, owner, left, at.y + 0.35f * pixels, s, pixels, pixels, c);
}

void HoloCanvas::Smoke(Vec2 middle, Vec2 half, float alpha, Layer l)
{
    const auto corner = [&](float x, float y) {
        return AddInk(middle + half * Vec2{x, y}, Fade(Glass, alpha), {x, y}, Kind::Fill, l);
    };
    Quad(ink, corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1));
}

float HoloCanvas::Measure(std::string_view s, float em)
{
    float width = 0;
    while (!s.empty())
        width += Glyphs::FindDistances(Glyphs::Next(s), SmallFont).advance;
    return width * em / SmallFont;
}

void HoloCanvas::Write(Layer map, Layer owner, float u, float v, std::string_view s, float em, float pixels, Color c)
{
    const int drawn = pixels > SmallFontUpTo ? LargeFont : SmallFont;
    const float k = em / static_cast<float>(drawn);
    const float reach = Font::Reach * pixels / static_cast<float>(drawn);
    while (!s.empty()) {
        const Glyph& glyph = Glyphs::FindDistances(Glyphs::Next(s), drawn);
        if (glyph.size.x > 0) {
            // Texels: the atlas may still grow in this frame.
            const Vec2 atlas{GlyphAtlas::Width, Glyphs::AtlasHeight()}, from = glyph.uvMin * atlas, to = glyph.uvMax * atlas;
            const float left = u + k * glyph.offset.x, right = left + k * glyph.size.x;
            const float bottom = v - k * glyph.offset.y, top = bottom - k * glyph.size.y;
            const auto corner = [&](float x, float y, Vec2 uv) {
                return AddInk(At(map, x, y), c, uv, Kind::Glyph, owner, reach);
            };
            Quad(ink, corner(left, top, from), corner(right, top, {to.x, from.y}), corner(right, bottom, to),
                 corner(left, bottom, {from.x, to.y}));
        }
        u += k * glyph.advance;
    }
}

/// On the radar's floor the square bends, so it has corners within.
void HoloCanvas::Map(Layer l, Vec2 middle, float r, float alpha, const std::function<Vec2(Vec2)>& texel)
{
    constexpr uint32_t Cells = 8, Row = Cells + 1;
    const auto first = static_cast<uint32_t>(map.vertices.size());
    const Color ink{1, 1, 1, alpha * panels[static_cast<int>(l)]};
    const Vec2 up{r, l == Layer::Flat ? -r : r};
    for (uint32_t i = 0; i < Row * Row; ++i) {
        const Vec2 place = 2.0f * Vec2{i % Row, i / Row} / static_cast<float>(Cells) - 1.0f, at = middle + up * place;
        Add(map, At(l, at.x, at.y), ink, texel(place), Kind::Fill);
        if (i % Row < Cells && i / Row < Cells)
            Quad(map, first + i, first + i + 1, first + i + 1 + Row, first + i + Row);
    }
}

/// Both at once, each by its share.
Color HoloCanvas::Mix(Color a, Color b, float alpha)
{
    const float share = b.a * alpha, all = a.a + share;
    return all > 0 ? Color{(Vec3(a) * a.a + Vec3(b) * share) / all, all} : a;
}

/// Glows leave the middle of the screen dark, so only static needs to cover it.
void HoloCanvas::SpreadGlow()
{
    constexpr float Overhang = 0.06f;                                    // so that a torn strip shows no end of it
    constexpr float Stops[] = {-Overhang, 0.225f, 0.775f, 1 + Overhang}; // HologramGlow.glsl begins there too
    if (edgeGlow.a + hitGlow.a + noise <= 0.001f)
        return;
    for (int i = 0; i < 9; ++i) {
        if (i == 4 && noise <= 0.001f)
            continue;
        const Vec2 from{Stops[i % 3], Stops[i / 3]}, to{Stops[i % 3 + 1], Stops[i / 3 + 1]};
        const auto corner = [&](float x, float y) { return Add(glow, Vec2{x, y} * size, Color{1}, {x, y}, Kind::Fill); };
        Quad(glow, corner(from.x, from.y), corner(to.x, from.y), corner(to.x, to.y), corner(from.x, to.y));
    }
}

// ---- The finished frame -------------------------------------------------------------------------------------------------

/// Cuts a drawing's triangles along the bands and shifts the parts inside a band. Drawing everything once more for each band, as
/// a graphics card could, costs 5 ms a band without one.
class HoloCanvas::Tear {
public:
    Tear(Drawing& drawing, std::span<const Vec3> bands) : drawing(drawing), bands(bands)
    {
        whole.swap(drawing.tris);
        for (size_t i = 0; i < whole.size(); i += 3)
            Cut(i);
    }

private:
    void Cut(size_t triangle)
    {
        const auto height = [&](size_t corner) { return drawing.vertices[whole[triangle + corner]].at.y; };
        const auto [bottom, top] = std::minmax({height(0), height(1), height(2)});
        float from = top; // what is not yet drawn begins here
        for (const Vec3 band : bands) {
            const float begin = 1 - 2 * band.x, end = 1 - 2 * band.y;
            if (begin <= bottom || end >= top)
                continue;
            if (from > begin)
                Add(triangle, from, begin, 0);
            Add(triangle, begin, end, band.z);
            from = end;
        }
        if (from == top)
            drawing.tris.insert(drawing.tris.end(), {whole[triangle], whole[triangle + 1], whole[triangle + 2]});
        else if (from > bottom)
            Add(triangle, from, bottom, 0);
    }

    /// Its part between two heights.
    void Add(size_t triangle, float top, float bottom, float shift)
    {
        shape.clear();
        for (size_t corner = 0; corner < 3; ++corner)
            shape.push_back(drawing.vertices[whole[triangle + corner]]);
        Keep(top, -1);
        Keep(bottom, 1);
        const auto first = static_cast<uint32_t>(drawing.vertices.size());
        for (Vertex& vertex : shape) {
            vertex.at.x += 2 * shift;
            drawing.vertices.push_back(vertex);
        }
        for (uint32_t i = 2; i < shape.size(); ++i)
            drawing.tris.insert(drawing.tris.end(), {first, first + i - 1, first + i});
    }

    /// Keeps the part of the shape above a height (`side` 1) or below it (−1).
    void Keep(float y, float side)
    {
        kept.clear();
        for (size_t i = 0; i < shape.size(); ++i) {
            const Vertex &a = shape[i], &b = shape[(i + 1) % shape.size()];
            const float overA = (a.at.y - y) * side, overB = (b.at.y - y) * side;
            if (overA >= 0)
                kept.push_back(a);
            if ((overA < 0) != (overB < 0)) {
                const float t = overA / (overA - overB);
                kept.push_back({glm::mix(a.at, b.at, t), glm::mix(a.color, b.color, t), glm::mix(a.shape, b.shape, t), a.reach});
            }
        }
        shape.swap(kept);
    }

    Drawing& drawing;
    std::span<const Vec3> bands;
    std::vector<uint32_t> whole; ///< the corners of all triangles, as they were
    std::vector<Vertex> shape, kept;
};

void HoloCanvas::Show(Drawing& drawing)
{
    using Attribute = Mesh::Attribute;
    using Type = Mesh::Type;
    static constexpr Mesh::Field Layout[] = {{Attribute::Position, Type::Float2, offsetof(Vertex, at)},
                                             {Attribute::Color, Type::Float4, offsetof(Vertex, color)},
                                             {Attribute::Uv0, Type::Float3, offsetof(Vertex, shape)},
                                             {Attribute::Uv1, Type::Float1, offsetof(Vertex, reach)}};
    if (drawing.tris.empty())
        return;
    if (!bands.empty())
        Tear(drawing, std::span(bands).first(std::min(bands.size(), MaxBands)));
    drawing.mesh->SetVertices(Layout, std::span<const Vertex>(drawing.vertices));
    drawing.mesh->SetIndices(drawing.tris);
    RenderWorld::The().DrawMesh(drawing.mesh, drawing.material, Mat4{1}, {}, cam.Get());
}

void HoloCanvas::End(float time)
{
    SpreadGlow();
    glow.material->Set("_Edge", edgeGlow);
    glow.material->Set("_Hit", hitGlow);
    glow.material->Set("_HitDir", hitDir);
    glow.material->Set("_Static", Vec3{noise, time, 0});
    Show(glow);
    map.material->Set("_MapTex", mapTexture);
    Show(map);
    ink.material->Set("_FontTex", Glyphs::Atlas());
    Show(ink);
}

} // namespace Korvane::Gameplay
