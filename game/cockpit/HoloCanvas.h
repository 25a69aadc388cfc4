#pragma once
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "engine/render/Camera.h"
#include "game/common/Colors.h"
#include "game/common/Korvane.h"

#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace Engine {
class Material;
class Mesh;
class Texture;
} // namespace Engine

namespace Korvane::Gameplay {

/// Builds the cockpit's hologram: lines, letters and glows between `Begin` and `End`, which hands them to the picture as
/// one mesh. Colours are given as the screen shows them.
///
/// Things are placed in pixels from the top left corner, or on one of the planes that seem to float before the pilot: two
/// panels of 260 × 260 units to the left and right, and the radar's floor, u to the right and v away from the pilot.
class HoloCanvas {
public:
    enum class Layer { Flat, Left, Right, Radar }; ///< `Flat` is in pixels
    enum class Align { Left, Centre, Right };

    static constexpr Color Blue{0.56f, 0.86f, 1, 1}; ///< the standard ink
    static constexpr Color Bright{0.89f, 0.97f, 1, 1};
    static constexpr Color Red{1, 0.28f, 0.2f, 1};
    static constexpr Color Gold = Colors::Task;
    static constexpr Color Glass{0.01f, 0.05f, 0.1f, 1}; ///< dark, so that ink on it reads before a white wall
    static constexpr size_t MaxBands = 6;
    static constexpr float PanelSize = 260; ///< units along each side

    // ---- What others set each frame ---------------------------------------------------------------------------------
    std::vector<Vec3> bands; ///< strips torn sideways: begin, end, shift; shares of the screen from its top left
    Vec4 panels{1};          ///< brightness of each layer
    Vec3 hitDir{0};          ///< where on the screen the last hit came from, and how much it came from ahead or behind
    std::shared_ptr<Texture> mapTexture; ///< what `Map` shows

    HoloCanvas();
    void Begin(const Camera& eye);
    void End(float time); ///< game time

    // ---- Places -----------------------------------------------------------------------------------------------------
    float Width() const { return size.x; } ///< pixels
    float Height() const { return size.y; }
    Vec2 Centre() const { return size / 2.0f; }
    /// A point of the sheet: a screen of 1600 × 900 units in the middle of this one.
    Vec2 Sheet(float x, float y) const { return Centre() + (Vec2{x, y} - Vec2{800, 450}) * sheetScale; }
    /// Pixels for a unit in sizes: more than the sheet's in small windows, to stay readable.
    float Scale() const { return scale; }
    Vec2 At(Layer l, float u, float v, float height = 0) const; ///< in pixels; the height counts above the radar's floor

    static Color Fade(Color c, float alpha) { return {Vec3(c), c.a * alpha}; }

    // ---- Drawing on a plane -----------------------------------------------------------------------------------------
    void Line(Layer l, float u0, float v0, float u1, float v1, Color c, float width, float alpha = 1);
    void Path(Layer l, Color c, float width, float alpha, std::span<const Vec2> points);
    void Path(Layer l, Color c, float width, float alpha, std::initializer_list<Vec2> points)
    {
        Path(l, c, width, alpha, std::span(points.begin(), points.size()));
    }
    /// Degrees, 0 along +v and growing towards +u.
    void Arc(Layer l, float u, float v, float r, float from, float to, Color c, float width, float alpha = 1);
    void Fill(Layer l, float u, float v, float w, float h, Color c, float alpha = 1);
    /// On the base line at v; `size` is the em height.
    void Text(Layer l, float u, float v, std::string_view s, float size, Color c, Align align = Align::Left, float alpha = 1);
    /// `mapTexture` on a square of half size r. `texel` tells which part of it, 0..1, shows at a place of the square, −1..1 to
    /// the right and up.
    void Map(Layer l, Vec2 middle, float r, float alpha, const std::function<Vec2(Vec2)>& texel);

    // ---- Drawing in pixels; the layer only says with which panel it dims --------------------------------------------
    void LinePx(Vec2 a, Vec2 b, float width, Color c, Layer l = Layer::Flat);
    void RectPx(float x, float y, float w, float h, Color c, Layer l = Layer::Flat);
    void Shade(Vec2 a, Vec2 b, Vec2 c, Vec2 d, Color color, float alphaAB, float alphaCD, Layer l = Layer::Flat);
    void TextPx(Vec2 at, std::string_view s, float pixels, Color c, Align align = Align::Left, Layer owner = Layer::Flat);
    void Smoke(Vec2 middle, Vec2 half, float alpha, Layer l); ///< dark glass that fades out to its edges
    static float Measure(std::string_view s, float size);     ///< in the unit of `size`

    // ---- Over the whole screen, below all else ----------------------------------------------------------------------
    void EdgeGlow(Color c, float alpha) { edgeGlow = Mix(edgeGlow, c, alpha); }
    void HitGlow(Color c, float alpha) { hitGlow = Mix(hitGlow, c, alpha); } ///< towards `hitDir`
    void Static(float alpha) { noise = std::max(noise, alpha); }

    size_t VertexCount() const { return ink.vertices.size(); }

private:
    enum class Kind { Line, Glyph, Fill }; // Hologram.glsl counts them too

    struct Vertex {
        Vec2 at; ///< −1..1, up positive
        Color color;
        Vec3 shape; ///< two numbers that the kind explains, and the kind
        float reach;
    };
    struct Drawing {
        std::shared_ptr<Mesh> mesh;
        std::shared_ptr<Material> material;
        std::vector<Vertex> vertices;
        std::vector<uint32_t> tris;
    };
    class Tear;

    static Color Mix(Color a, Color b, float alpha);
    uint32_t Add(Drawing& to, Vec2 px, Color c, Vec2 ab, Kind kind, float reach = 0);
    uint32_t AddInk(Vec2 px, Color c, Vec2 ab, Kind kind, Layer l, float reach = 0);
    static void Quad(Drawing& to, uint32_t a, uint32_t b, uint32_t c, uint32_t d);
    void Write(Layer map, Layer owner, float u, float v, std::string_view s, float size, float pixels, Color c);
    void SpreadGlow();
    void Show(Drawing& drawing);

    Drawing ink, glow, map;
    Color edgeGlow{0}, hitGlow{0};
    float noise = 0, flicker = 1;
    Ref<const Camera> cam;
    Vec2 size{1920, 1080};
    float sheetScale = 1, scale = 1;
    Vec2 panelsAt{0}; ///< pixels from the centre to the middle of the right panel's outer edge
};

} // namespace Korvane::Gameplay
