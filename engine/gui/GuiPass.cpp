#include "engine/gui/GuiPass.h"

#include "engine/gui/GlyphAtlas.h"
#include "engine/gui/Glyphs.h"

namespace Engine::GuiPass {
namespace {

/// Quads drawn one after the other with the same texture at the same depth.
struct Batch {
    int depth;
    std::shared_ptr<Texture> picture; ///< none: the glyph atlas
    size_t first, end;                ///< vertices
};

Pen pen;
std::vector<Vertex> vertices;
std::vector<Batch> batches;
GuiDrawList drawn;

void Write(const Batch& batch, const std::shared_ptr<Texture>& atlas, Vec2 atlasTexel)
{
    const std::shared_ptr<Texture>& texture = batch.picture ? batch.picture : atlas;
    const int quads = static_cast<int>(batch.end - batch.first) / 4;
    if (drawn.runs.empty() || drawn.runs.back().texture != texture)
        drawn.runs.push_back({texture, static_cast<int>(drawn.vertices.size() / 4), 0});
    drawn.runs.back().quads += quads;
    const size_t begin = drawn.vertices.size();
    drawn.vertices.insert(drawn.vertices.end(), vertices.begin() + batch.first, vertices.begin() + batch.end);
    if (!batch.picture)
        for (size_t i = begin; i < drawn.vertices.size(); ++i)
            drawn.vertices[i].uv *= atlasTexel;
}

} // namespace

Pen& CurrentPen() { return pen; }
GuiDrawList& Drawn() { return drawn; }
void NextDrawer() { pen = {}; }

void Begin()
{
    Glyphs::BeginFrame();
    NextDrawer();
    vertices.clear();
    batches.clear();
}

void Add(const Corners& corners, const std::shared_ptr<Texture>& picture)
{
    if (batches.empty() || batches.back().depth != pen.depth || batches.back().picture != picture)
        batches.push_back({pen.depth, picture, vertices.size(), vertices.size()});
    vertices.insert(vertices.end(), corners.begin(), corners.end());
    batches.back().end = vertices.size();
}

void AddFromAtlas(const Corners& corners) { Add(corners, nullptr); }

void End()
{
    drawn.Clear();
    NextDrawer();
    std::ranges::stable_sort(batches, std::ranges::greater(), &Batch::depth);
    const std::shared_ptr<Texture> atlas = Glyphs::Atlas();
    const Vec2 atlasTexel{1.0f / GlyphAtlas::Width, 1.0f / Glyphs::AtlasHeight()};
    for (const Batch& batch : batches)
        Write(batch, atlas, atlasTexel);
}

} // namespace Engine::GuiPass
