#include "engine/gui/TextMesh.h"

#include "engine/gui/GlyphAtlas.h"
#include "engine/gui/Glyphs.h"

namespace Engine {
namespace {

constexpr int Drawn = 96;            ///< pixels; the shader keeps its edges sharp in any size
constexpr float TallLetters = 0.73f; ///< em; their middle is the line's

struct Corner {
    Vec3 position;
    Vec2 texel;
};
constexpr Mesh::Field Fields[] = {
    {Mesh::Attribute::Position, Mesh::Type::Float3, offsetof(Corner, position)},
    {Mesh::Attribute::Uv0, Mesh::Type::Float2, offsetof(Corner, texel)},
};

} // namespace

TextMesh::TextMesh()
{
    castsShadows = receivesShadows = false;
    mesh = Mesh::Create("Text");
    material = Material::Create("Text", "Text");
}

void TextMesh::Write(std::string to)
{
    if (to == text)
        return;
    text = std::move(to);
    version = 0;
}

void TextMesh::SetColor(Color color, float brightness)
{
    overrides.Set("_Color", color);
    overrides.Set("_Intensity", brightness);
}

void TextMesh::Describe(FrameWriter& writer)
{
    if (version != Glyphs::Version())
        Layout();
    material->Set("_Letters", Glyphs::Atlas());
    MeshRenderer::Describe(writer);
}

void TextMesh::Layout()
{
    std::vector<Corner> corners;
    std::vector<uint16_t> indices;
    const float scale = size / Drawn;
    float pen = 0;
    for (std::string_view rest = text; !rest.empty();) {
        const Glyph& glyph = Glyphs::FindDistances(Glyphs::Next(rest), Drawn);
        const Vec2 atlas{GlyphAtlas::Width, Glyphs::AtlasHeight()}; // in texels: it may still grow
        const Vec2 from = glyph.uvMin * atlas, to = glyph.uvMax * atlas;
        const auto first = static_cast<uint16_t>(corners.size());
        for (const Vec2 at : {Vec2{0, 0}, Vec2{0, 1}, Vec2{1, 1}, Vec2{1, 0}}) {
            const Vec2 place = (Vec2{pen, -0.5f * TallLetters * Drawn} + glyph.offset + glyph.size * at) * scale;
            corners.push_back({Vec3(place, 0), {glm::mix(from.x, to.x, at.x), glm::mix(to.y, from.y, at.y)}});
        }
        for (const int i : {0, 1, 2, 0, 2, 3})
            indices.push_back(static_cast<uint16_t>(first + i));
        pen += glyph.advance;
    }
    for (Corner& corner : corners)
        corner.position.x -= 0.5f * pen * scale;
    mesh->SetVertices<Corner>(Fields, corners);
    mesh->SetIndices(std::span<const uint16_t>(indices));
    version = Glyphs::Version();
}

} // namespace Engine
