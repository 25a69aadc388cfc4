#include "game/voxels/PlainMesher.h"

#include "engine/render/CellPatch.h"

#include <utility>

namespace Korvane::Voxels {

PlainMesher::PlainMesher(const VoxelMeshJob& j) : job(j), end(j.End()), nearMin(j.chunkMin - 1), nearSize(end - j.chunkMin + 2)
{
    near.reserve(static_cast<size_t>(nearSize.x) * nearSize.y * nearSize.z);
    for (int z = nearMin.z; z <= end.z; ++z)
        for (int y = nearMin.y; y <= end.y; ++y)
            for (int x = nearMin.x; x <= end.x; ++x) {
                const Int3 cell{x, y, z};
                const bool inside = glm::all(glm::greaterThanEqual(cell, Int3{0})) && glm::all(glm::lessThan(cell, job.dims));
                near.push_back(inside ? job.voxels(cell) : job.outsideSolid);
            }
    uint8_t heat = 1;
    cold = job.heat.Length() == 0 ||
           (job.chunkSize == VoxelStore::PageSize && job.heat.IsUniform(job.chunkMin / VoxelStore::PageSize, heat) && heat == 0);
}

ChunkMask PlainMesher::Solid() const
{
    ChunkMask mask{};
    for (int z = job.chunkMin.z; z < end.z; ++z)
        for (int y = job.chunkMin.y; y < end.y; ++y)
            for (int x = job.chunkMin.x; x < end.x; ++x)
                if (At({x, y, z}) != 0)
                    mask[(y & 15) | (z & 15) << 4] |= 1 << (x & 15);
    return mask;
}

CellChunk PlainMesher::Mesh()
{
    FaceWriter faces(job);
    for (int direction = 0; direction < 6; ++direction) {
        faces.Begin(direction);
        for (int layer = end[direction / 2] - 1; layer >= job.chunkMin[direction / 2]; --layer)
            MeshSlice(faces, direction, layer);
    }
    return faces.Finish();
}

void PlainMesher::MeshSlice(FaceWriter& to, int direction, int layer)
{
    const int normal = direction / 2, u = FaceWriter::Across[normal], v = FaceWriter::Up[normal];
    Int3 cell = job.chunkMin, out{0};
    cell[normal] = layer;
    out[normal] = direction % 2 ? -1 : 1;
    const Int3 size = end - job.chunkMin;
    for (auto& mask : masks)
        mask.assign(static_cast<size_t>(size[u]) * size[v], false);
    for (int j = 0; j < size[v]; ++j)
        for (int i = 0; i < size[u]; ++i) {
            cell[u] = job.chunkMin[u] + i;
            cell[v] = job.chunkMin[v] + j;
            const uint8_t type = At(cell);
            if (type == 0 || IsSolid(cell + out))
                continue;
            const CellChunk::Kind kind = to.KindOf(type, HeatAt(cell));
            masks[kind][i + j * size[u]] = true;
            if (kind == CellChunk::Special) // it lies over a plain face
                masks[CellChunk::Plain][i + j * size[u]] = true;
        }
    Merge(to, CellChunk::Plain, direction, layer);
    Merge(to, CellChunk::Hot, direction, layer);

    // What glows or has a pattern shares a face only with its like: the level switches lamps, not single cells.
    std::vector<bool>& special = masks[CellChunk::Special];
    const std::vector<bool> all = special;
    const auto typeOf = [&](size_t place) {
        cell[u] = job.chunkMin[u] + static_cast<int>(place) % size[u];
        cell[v] = job.chunkMin[v] + static_cast<int>(place) / size[u];
        return At(cell);
    };
    std::array<bool, 256> done{};
    for (size_t first = 0; first < all.size(); ++first) {
        const uint8_t type = all[first] ? typeOf(first) : 0;
        if (!type || std::exchange(done[type], true))
            continue;
        for (size_t i = 0; i < all.size(); ++i)
            special[i] = all[i] && typeOf(i) == type;
        Merge(to, CellChunk::Special, direction, layer);
    }
}

/// The patch that begins with a face and takes in all it meets on its ground.
PlainMesher::Patch PlainMesher::Grow(const std::vector<bool>& faces, const std::vector<bool>& ground, Int2 size, Int2 from) const
{
    const auto place = [&](int column, int row) { return from.x + column + (from.y + row) * size.x; };
    Patch patch{0, 0, 0};
    for (int i = 0; from.x + i < size.x && i < CellVertex::MostAcross && ground[place(i, 0)]; ++i)
        if (faces[place(i, 0)])
            patch.across = i + 1;
    for (int row = 0; from.y + row < size.y; ++row) {
        int shown = 0;
        for (int i = 0; i < patch.across; ++i) {
            if (!ground[place(i, row)])
                return patch;
            shown += faces[place(i, row)];
        }
        if (shown > 0)
            patch.up = row + 1, patch.shown += shown;
    }
    return patch;
}

/// Makes rectangles of a slice's faces, whatever their colours.
void PlainMesher::Merge(FaceWriter& to, CellChunk::Kind kind, int direction, int layer)
{
    const int normal = direction / 2, u = FaceWriter::Across[normal], v = FaceWriter::Up[normal];
    const Int2 size{end[u] - job.chunkMin[u], end[v] - job.chunkMin[v]};
    std::vector<bool>& faces = masks[kind];
    const std::vector<bool> all = faces;
    std::vector<bool> ground = faces;
    const auto cellAt = [&](int i, int j) {
        Int3 cell = job.chunkMin;
        cell[normal] = layer;
        cell[u] += i;
        cell[v] += j;
        return cell;
    };
    if (kind == CellChunk::Plain && !job.endsWhereHidden)
        for (int j = 0; j < size.y; ++j)
            for (int i = 0; i < size.x; ++i)
                ground[i + j * size.x] = IsSolid(cellAt(i, j)) && !masks[CellChunk::Hot][i + j * size.x];

    for (int j = 0; j < size.y; ++j)
        for (int i = 0; i < size.x; ++i) {
            if (!faces[i + j * size.x])
                continue;
            Patch patch = Grow(faces, ground, size, {i, j});
            if (patch.across * patch.up > Engine::CellPatch::MostHidden * patch.shown)
                patch = Grow(faces, faces, size, {i, j});
            CellLook* look = to.Add(kind, cellAt(i, j), patch.across, patch.up);
            for (int row = j; row < j + patch.up; ++row)
                for (int column = i; column < i + patch.across; ++column, ++look) {
                    faces[column + row * size.x] = false;
                    const Int3 cell = cellAt(column, row);
                    if (all[column + row * size.x])
                        *look = to.Look(cell, At(cell), HeatAt(cell), Corners(cell, direction));
                }
        }
}

uint8_t PlainMesher::Corners(Int3 cell, int direction) const
{
    const int normal = direction / 2;
    Int3 out{0}, u{0}, v{0};
    out[normal] = direction % 2 ? -1 : 1;
    u[FaceWriter::Across[normal]] = v[FaceWriter::Up[normal]] = 1;
    uint8_t corners = FaceWriter::Open;
    if (job.ambientOcclusion) {
        corners = 0;
        const Int3 front = cell + out;
        for (int i = 0; i < 4; ++i) {
            const Int3 toU = i & 1 ? u : -u, toV = i & 2 ? v : -v;
            const bool side1 = IsSolid(front + toU), side2 = IsSolid(front + toV), across = IsSolid(front + toU + toV);
            corners |= static_cast<uint8_t>((side1 && side2 ? 0 : 3 - side1 - side2 - across) << 2 * i);
        }
    }
    if (!job.greedy && HeatAt(cell) & 1)
        corners = FaceWriter::Burnt(corners, IsSolid(cell - u), IsSolid(cell + u), IsSolid(cell - v), IsSolid(cell + v));
    return corners;
}

} // namespace Korvane::Voxels
