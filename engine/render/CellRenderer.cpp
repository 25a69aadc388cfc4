#include "engine/render/CellRenderer.h"

#include "engine/core/SceneObject.h"
#include "engine/render/CoarseShape.h"
#include "engine/render/FarShape.h"

#include <numeric>
#include <utility>

namespace Engine {
namespace {

constexpr size_t MostBoxes = 256;
constexpr float MostJoined = 8; ///< metres: in a larger grid the chunks differ too much in lamps and in what is seen of them

constexpr float FarPixels = 1.2f; ///< a cell with fewer is far: a gap that this fills is two cells wide, and must hardly show
constexpr float Slack = 1.15f;    ///< so much larger must it be to be near again

} // namespace

void CellRenderer::Resize(Int3 toCells, float toCellSize, int toChunkSize)
{
    cells = toCells;
    cellSize = toCellSize;
    chunkSize = toChunkSize;
    chunks = (cells + chunkSize - 1) / chunkSize;
    faces.assign(static_cast<size_t>(chunks.x) * chunks.y * chunks.z, nullptr);
    reaches.assign(faces.size(), {});
    const Int3 counts = PartCounts();
    parts.assign(static_cast<size_t>(counts.x) * counts.y * counts.z, {});
    shown = 0;
    ForgetWhole();
}

void CellRenderer::CopyFrom(const CellRenderer& other)
{
    Resize(other.cells, other.cellSize, other.chunkSize);
    faces = other.faces;
    reaches = other.reaches;
    parts = other.parts;
    shown = other.shown;
    material = other.material;
    whole = other.whole;
    wholeFromAfar = other.wholeFromAfar;
}

void CellRenderer::Recolour(const std::function<uint32_t(uint32_t)>& change)
{
    ForgetWhole();
    for (Part& part : parts)
        part.Forget();
    std::shared_ptr<const CellPalette> from, to; // chunks of one body mostly share theirs
    for (std::shared_ptr<const CellChunk>& chunk : faces) {
        if (!chunk)
            continue;
        if (std::exchange(from, chunk->palette) != chunk->palette) {
            auto own = std::make_shared<CellPalette>(*from);
            for (CellPalette::Entry& entry : own->entries)
                entry.color = change(entry.color);
            to = std::move(own);
        }
        auto own = std::make_shared<CellChunk>(*chunk);
        own->palette = to;
        chunk = std::move(own);
    }
}

void CellRenderer::SetChunk(Int3 chunk, std::shared_ptr<const CellChunk> to)
{
    if (to && to->vertices.empty())
        to = nullptr;
    std::shared_ptr<const CellChunk>& place = faces[ChunkIndex(chunk)];
    Part& part = PartOf(chunk);
    if (place && !to)
        --shown, std::erase(part.shown, chunk);
    else if (!place && to)
        ++shown, part.shown.push_back(chunk);
    part.Forget();
    ForgetWhole();
    reaches[ChunkIndex(chunk)] = to ? ReachesOf(*to) : Reaches{};
    place = std::move(to);
}

CellRenderer::Reaches CellRenderer::ReachesOf(const CellChunk& chunk)
{
    Reaches reaches;
    for (const CellVertex& corner : chunk.vertices) {
        const glm::u16vec3 at{corner.x, corner.y, corner.z};
        Reach& way = reaches[corner.face & 7];
        way.min = glm::min(way.min, at);
        way.max = glm::max(way.max, at);
    }
    return reaches;
}

/// Jobs call this for several parts at once.
void CellRenderer::MakeCoarse(Part& part, int level) const
{
    std::vector<std::shared_ptr<const CellChunk>> fine;
    for (const Int3 chunk : part.shown)
        fine.push_back(faces[ChunkIndex(chunk)]);
    const Int3 first = part.shown[0] / Part::Chunks * Part::Chunks * chunkSize;
    Shape& shape = part.coarse[level - 1];
    shape = {CoarseShape(fine, *solid, liesInRock, first, 1 << level).Make(), false};
    if (shape.faces)
        part.reaches[level - 1] = ReachesOf(*shape.faces);
}

std::shared_ptr<const CellChunk> CellRenderer::Chunk(Int3 chunk) const { return faces[ChunkIndex(chunk)]; }

bool CellRenderer::IsSmall() const
{
    const int longest = std::max({cells.x, cells.y, cells.z});
    return longest <= CellChunk::MostJoined && static_cast<float>(longest) * cellSize <= MostJoined;
}

const std::shared_ptr<const CellChunk>* CellRenderer::Whole(int& mayMake)
{
    if (!IsSmall() || shown == 0)
        return nullptr;
    const auto make = [&](Shape& shape, auto&& faces) {
        if (shape.isStale && mayMake > 0) {
            shape = {faces(), false};
            mayMake -= whole.faces ? static_cast<int>(whole.faces->vertices.size()) : 0;
        }
        return !shape.isStale && shape.faces;
    };
    const auto join = [&] {
        return shown == 1 ? *std::ranges::find_if(faces, [](auto& chunk) { return chunk != nullptr; }) : CellChunk::Join(faces);
    };
    if (!make(whole, join))
        return nullptr;
    return isFar && make(wholeFromAfar, [&] { return FarShape(*whole.faces).Make(); }) ? &wholeFromAfar.faces : &whole.faces;
}

void CellRenderer::ForgetWhole() { whole = wholeFromAfar = {}; }

void CellRenderer::SetPixels(float ofCell) { isFar = ofCell < FarPixels * coarser * (isFar ? Slack : 1); }

CellRenderer::Reaches CellRenderer::AllReaches() const
{
    Reaches all;
    for (const Reaches& chunk : reaches)
        for (size_t i = 0; i < all.size(); ++i)
            all[i].Add(chunk[i]);
    return all;
}

void CellRenderer::Renewed(Int3 minCell, Int3 endCell)
{
    if (renewed.size() < MostBoxes) {
        renewed.push_back({minCell, endCell});
        return;
    }
    for (const CellBox& box : renewed) // nobody looks, or a whole world changed: one box tells it all
        minCell = glm::min(minCell, box.min), endCell = glm::max(endCell, box.end);
    renewed.assign(1, {minCell, endCell});
}

int CellRenderer::TriangleCount() const
{
    return std::accumulate(faces.begin(), faces.end(), 0,
                           [](int sum, auto& chunk) { return chunk ? sum + static_cast<int>(chunk->vertices.size() / 2) : sum; });
}

Bounds CellRenderer::WorldBounds() const { return Bounds{Zero, Vec3(cells) * cellSize}.Transformed(Pose().ToWorld()); }

} // namespace Engine
