#include "game/voxels/FaceWriter.h"

namespace Korvane::Voxels {
namespace {

constexpr float TintWithoutGreed = 0.92f; ///< so much do the cells differ that don't ask for it

bool Holds(Int3 min, Int3 end, Int3 from, Int3 to)
{
    return glm::all(glm::lessThanEqual(min, from)) && glm::all(glm::lessThanEqual(to, end));
}

uint32_t Byte(float share) { return static_cast<uint32_t>(Clamp01(share) * 255 + 0.5f); }

} // namespace

FaceWriter::FaceWriter(const VoxelMeshJob& j)
    : job(j), wear(Byte(j.greedy ? j.shaderJitter : TintWithoutGreed) | Byte(j.weathering) << 8), kinds([]() -> auto& {
          static thread_local std::array<Faces, CellChunk::Kinds> own;
          return own;
      }()),
      skin([]() -> auto& {
          static thread_local std::vector<CellLook> own;
          return own;
      }())
{
    const bool inRoom = Holds(job.roomMin, job.roomMax, job.chunkMin, job.End());
    const bool touchesRoom = glm::all(glm::lessThan(glm::max(job.roomMin, job.chunkMin), glm::min(job.roomMax, job.End())));
    roomEnds = touchesRoom && !inRoom;
    colors = VoxelColors::For({.palette = job.palette,
                               .emissionScale = job.emissionScale,
                               .tech = job.tech,
                               .roomShade = touchesRoom ? job.roomShade : 1,
                               .roomGlow = touchesRoom ? job.roomGlow : 1,
                               .allInRoom = inRoom});
    for (Faces& faces : kinds)
        faces.vertices.clear();
    skin.clear();
}

void FaceWriter::Begin(int to)
{
    direction = to;
    for (Faces& faces : kinds)
        faces.starts[direction] = static_cast<uint32_t>(faces.vertices.size());
}

CellLook* FaceWriter::Add(CellChunk::Kind kind, Int3 cell, int across, int up)
{
    const auto first = static_cast<uint32_t>(skin.size());
    skin.resize(first + static_cast<size_t>(across) * up);
    const auto quad = Engine::CellQuad::Make(direction, cell, across, up, first, kind == CellChunk::Plain, wear);
    kinds[kind].vertices.insert(kinds[kind].vertices.end(), quad.begin(), quad.end());
    return &skin[first];
}

CellChunk FaceWriter::Finish()
{
    CellChunk chunk;
    size_t count = 0;
    for (const Faces& faces : kinds)
        count += faces.vertices.size();
    if (count == 0)
        return chunk;
    chunk.vertices.reserve(count);
    for (size_t kind = 0; kind < kinds.size(); ++kind) {
        const auto first = static_cast<uint32_t>(chunk.vertices.size());
        Faces& faces = kinds[kind];
        faces.starts[6] = static_cast<uint32_t>(faces.vertices.size());
        for (int i = 0; i < 7; ++i)
            chunk.starts[kind][i] = first + faces.starts[i];
        chunk.vertices.insert(chunk.vertices.end(), faces.vertices.begin(), faces.vertices.end());
    }
    chunk.skin.assign(skin.begin(), skin.end());
    chunk.palette = std::shared_ptr<const CellPalette>(colors, &colors->table);
    return chunk;
}

uint8_t FaceWriter::Burnt(uint8_t corners, bool before, bool behind, bool below, bool above)
{
    const bool whole[4] = {before && below, behind && below, before && above, behind && above};
    for (int i = 0; i < 4; ++i)
        if (!whole[i]) {
            const int open = corners >> 2 * i & 3;
            corners = static_cast<uint8_t>((corners & ~(3 << 2 * i)) | (open == 3 ? 1 : 0) << 2 * i);
        }
    return corners;
}

} // namespace Korvane::Voxels
