#include "engine/render/CellRenderer.h"

#include "engine/core/SceneObject.h"

#include <numeric>
#include <utility>

namespace Engine {
namespace {

// A shared exponent: 9 bits a channel, 5 for the power of two, 2^-24 up to about 65,000.
constexpr int MantissaBits = 9, ExponentBias = 15, MostExponent = 31;
constexpr size_t MostBoxes = 256;

} // namespace

uint32_t PackEmission(Vec3 light)
{
    const float strongest = std::max({light.x, light.y, light.z});
    if (!(strongest > 1e-6f))
        return 0;
    int exponent = std::clamp(std::ilogb(strongest) + 1 + ExponentBias, 0, MostExponent);
    if (std::ldexp(strongest, MantissaBits + ExponentBias - exponent) >= (1 << MantissaBits) - 0.5f && exponent < MostExponent)
        ++exponent; // it would round up to one more bit
    const auto channel = [&](float value) {
        const float scaled = std::ldexp(std::max(value, 0.0f), MantissaBits + ExponentBias - exponent);
        return static_cast<uint32_t>(std::min(scaled + 0.5f, static_cast<float>((1 << MantissaBits) - 1)));
    };
    return channel(light.x) | channel(light.y) << 9 | channel(light.z) << 18 | static_cast<uint32_t>(exponent) << 27;
}

Vec3 UnpackEmission(uint32_t packed)
{
    const Vec3 mantissa(packed & 511, packed >> 9 & 511, packed >> 18 & 511);
    return mantissa * std::ldexp(1.0f, static_cast<int>(packed >> 27) - ExponentBias - MantissaBits);
}

void CellRenderer::Resize(Int3 toCells, float toCellSize, int toChunkSize)
{
    cells = toCells;
    cellSize = toCellSize;
    chunkSize = toChunkSize;
    chunks = (cells + chunkSize - 1) / chunkSize;
    faces.assign(static_cast<size_t>(chunks.x) * chunks.y * chunks.z, nullptr);
    shownIsStale = true;
}

void CellRenderer::CopyFrom(const CellRenderer& other)
{
    Resize(other.cells, other.cellSize, other.chunkSize);
    faces = other.faces;
}

void CellRenderer::Recolour(const std::function<uint32_t(uint32_t)>& change)
{
    for (std::shared_ptr<const CellChunk>& chunk : faces) {
        if (!chunk)
            continue;
        auto own = std::make_shared<CellChunk>(*chunk);
        for (CellFaces* part : {&own->near, &own->far})
            for (CellVertex& vertex : part->vertices)
                vertex.color = change(vertex.color);
        chunk = std::move(own);
    }
}

void CellRenderer::SetChunk(Int3 chunk, std::shared_ptr<const CellChunk> to)
{
    if (to && to->near.vertices.empty())
        to = nullptr;
    std::shared_ptr<const CellChunk>& place = faces[ChunkIndex(chunk)];
    shownIsStale |= !place != !to;
    place = std::move(to);
}

std::shared_ptr<const CellChunk> CellRenderer::Chunk(Int3 chunk) const { return faces[ChunkIndex(chunk)]; }

const std::vector<Int3>& CellRenderer::Shown()
{
    if (std::exchange(shownIsStale, false)) {
        shown.clear();
        size_t at = 0;
        for (int z = 0; z < chunks.z; ++z)
            for (int y = 0; y < chunks.y; ++y)
                for (int x = 0; x < chunks.x; ++x)
                    if (faces[at++])
                        shown.push_back({x, y, z});
    }
    return shown;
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

int CellRenderer::ChunksShown() const
{
    return static_cast<int>(std::count_if(faces.begin(), faces.end(), [](auto& chunk) { return chunk != nullptr; }));
}

int CellRenderer::TriangleCount() const
{
    return std::accumulate(faces.begin(), faces.end(), 0, [](int sum, auto& chunk) {
        return chunk ? sum + static_cast<int>(chunk->near.vertices.size() / 2) : sum;
    });
}

Bounds CellRenderer::WorldBounds() const { return Bounds{Zero, Vec3(cells) * cellSize}.Transformed(Pose().ToWorld()); }

} // namespace Engine
