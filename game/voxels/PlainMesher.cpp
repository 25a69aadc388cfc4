#include "game/voxels/PlainMesher.h"

#include <algorithm>

namespace Korvane::Voxels {

// The normal and the two axes along which a face's quads spread. Corners run base, +v, +u+v, +u.
const PlainMesher::Face PlainMesher::Faces[6] = {
    {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},  {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},
    {{0, -1, 0}, {0, 0, 1}, {1, 0, 0}}, {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}},  {{0, 0, -1}, {1, 0, 0}, {0, 1, 0}},
};

namespace {

int Axis(Int3 unit) { return unit.x ? 0 : unit.y ? 1 : 2; }

} // namespace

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
    cold = job.chunkSize == VoxelStore::PageSize && job.heat.IsUniform(job.chunkMin / VoxelStore::PageSize, heat) && heat == 0;
}

ChunkMask PlainMesher::Solid() const
{
    ChunkMask mask{};
    for (int z = job.chunkMin.z; z < end.z; ++z)
        for (int y = job.chunkMin.y; y < end.y; ++y)
            for (int x = job.chunkMin.x; x < end.x; ++x)
                if (IsSolid({x, y, z}))
                    mask[(y & 15) | (z & 15) << 4] |= 1 << (x & 15);
    return mask;
}

CellFaces PlainMesher::Mesh(bool dark)
{
    darkCorners = dark;
    CellFaces faces;
    for (int direction = 0; direction < 6; ++direction) {
        faces.starts[direction] = static_cast<uint32_t>(vertices.size());
        job.greedy ? MeshGreedily(direction) : MeshEachCell(direction);
    }
    faces.starts[6] = static_cast<uint32_t>(vertices.size());
    faces.vertices = std::exchange(vertices, {});
    return faces;
}

int PlainMesher::Occlusion(Int3 front, Int3 du, Int3 dv) const
{
    const bool side1 = IsSolid(front + du), side2 = IsSolid(front + dv);
    return side1 && side2 ? 0 : 3 - side1 - side2 - IsSolid(front + du + dv);
}

PlainMesher::Corners PlainMesher::CornersOf(Int3 cell, const Face& face, bool glowing) const
{
    if (!darkCorners || glowing)
        return {3, 3, 3, 3};
    const Int3 front = cell + face.normal, u = face.u, v = face.v;
    return {Occlusion(front, -u, -v), Occlusion(front, -u, v), Occlusion(front, u, v), Occlusion(front, u, -v)};
}

void PlainMesher::MeshEachCell(int direction)
{
    const Face& face = Faces[direction];
    for (int z = job.chunkMin.z; z < end.z; ++z)
        for (int y = job.chunkMin.y; y < end.y; ++y)
            for (int x = job.chunkMin.x; x < end.x; ++x) {
                const Int3 cell{x, y, z};
                const uint8_t type = At(cell);
                if (type == 0 || IsSolid(cell + face.normal))
                    continue;
                // Tint and flicker depend on the cell alone, so that a cell looks the same after every carve.
                const uint32_t hash = x * 1283419601u + y * 1210229737u + z * 2864955997u - 769849019u;
                const float jitter = 0.86f + 0.22f * static_cast<float>(hash & 1023) / 1023;
                const float flicker = 0.85f + 0.3f * static_cast<float>(hash >> 10 & 255) / 255;
                const uint8_t heat = HeatAt(cell);
                const VoxelMeshJob::Look look = job.Colors(type, heat, job.Graded(cell, type), jitter, flicker);
                const Corners corners = CornersOf(cell, face, VoxelMeshJob::IsGlowing(job.palette[type]));

                std::array<uint32_t, 4> colors;
                for (int i = 0; i < 4; ++i)
                    colors[i] = look.color[corners[i]];
                if (heat & 1) { // a scorched cell has burnt edges, except where it goes on
                    const bool left = IsSolid(cell - face.u), right = IsSolid(cell + face.u), below = IsSolid(cell - face.v),
                               above = IsSolid(cell + face.v);
                    const bool whole[4] = {left && below, left && above, right && above, right && below};
                    for (int i = 0; i < 4; ++i)
                        if (!whole[i])
                            colors[i] = VoxelMeshJob::Shaded(colors[i], 0.55f);
                }
                AddQuad(cell, direction, 1, 1, colors, look.emission, look.surface, corners);
            }
}

void PlainMesher::MeshGreedily(int direction)
{
    enum Merge { BothWays, AlongU, AlongV };
    struct Cell {
        uint8_t type = 0, scorched = 0, graded = 0, merge = BothWays;
        Corners corners{};
        bool operator==(const Cell&) const = default;
    };

    const Face& face = Faces[direction];
    const int nAxis = Axis(face.normal), uAxis = Axis(face.u), vAxis = Axis(face.v);
    const int width = end[uAxis] - job.chunkMin[uAxis], height = end[vAxis] - job.chunkMin[vAxis];
    std::vector<Cell> mask(static_cast<size_t>(width) * height);

    for (int slice = job.chunkMin[nAxis]; slice < end[nAxis]; ++slice) {
        const auto cellAt = [&](int i, int j) {
            Int3 cell = job.chunkMin;
            cell[nAxis] = slice;
            cell[uAxis] += i;
            cell[vAxis] += j;
            return cell;
        };
        for (int j = 0; j < height; ++j)
            for (int i = 0; i < width; ++i) {
                const Int3 cell = cellAt(i, j);
                const uint8_t type = At(cell);
                mask[i + j * width] = {};
                if (type == 0 || IsSolid(cell + face.normal))
                    continue;
                const Corners a = CornersOf(cell, face, VoxelMeshJob::IsGlowing(job.palette[type]));
                const uint8_t heat = HeatAt(cell);
                const bool graded = job.Graded(cell, type);
                const bool levelAlongU = a[1] == a[2] && a[0] == a[3], levelAlongV = a[0] == a[1] && a[2] == a[3];
                const auto grows = static_cast<uint8_t>(levelAlongU && levelAlongV ? BothWays : levelAlongU ? AlongU : AlongV);
                if (heat > 1 || (!levelAlongU && !levelAlongV)) // a glow of its own, or a shade that no neighbour can share
                    AddQuad(cell, direction, 1, 1, job.Colors(type, heat, graded), a);
                else
                    mask[i + j * width] = {type, heat, graded, grows, a};
            }

        for (int j = 0; j < height; ++j)
            for (int i = 0; i < width; ++i) {
                const Cell same = mask[i + j * width];
                if (same.type == 0)
                    continue;
                int w = 1, h = 1;
                if (same.merge != AlongV)
                    while (i + w < width && mask[i + w + j * width] == same)
                        ++w;
                const auto rowIsSame = [&](int row) {
                    const auto first = mask.begin() + i + row * width;
                    return std::all_of(first, first + w, [&](const Cell& cell) { return cell == same; });
                };
                if (same.merge != AlongU)
                    while (j + h < height && rowIsSame(j + h))
                        ++h;
                for (int row = j; row < j + h; ++row)
                    std::fill_n(mask.begin() + i + row * width, w, Cell{});
                AddQuad(cellAt(i, j), direction, w, h, job.Colors(same.type, same.scorched, same.graded), same.corners);
            }
    }
}

void PlainMesher::AddQuad(Int3 cell, int direction, int width, int height, const VoxelMeshJob::Look& look, const Corners& corners)
{
    std::array<uint32_t, 4> colors;
    for (int i = 0; i < 4; ++i)
        colors[i] = look.color[corners[i]];
    AddQuad(cell, direction, width, height, colors, look.emission, look.surface, corners);
}

void PlainMesher::AddQuad(Int3 cell, int direction, int width, int height, const std::array<uint32_t, 4>& colors,
                          uint32_t emission, uint32_t surface, const Corners& corners)
{
    const Face& face = Faces[direction];
    const Int3 base = cell + glm::max(face.normal, Int3{0}), across = face.u * width, up = face.v * height;
    const Int3 places[4] = {base, base + up, base + across + up, base + across};
    // Quads are split from their first corner to the third; the split joins the two that are brighter together.
    const int first = corners[0] + corners[2] < corners[1] + corners[3] ? 1 : 0;
    for (int i = first; i < first + 4; ++i) {
        const Int3 place = places[i & 3], far = Int3(glm::greaterThan(place, base));
        vertices.push_back({.x = static_cast<uint16_t>(place.x),
                            .y = static_cast<uint16_t>(place.y),
                            .z = static_cast<uint16_t>(place.z),
                            .face = static_cast<uint16_t>(direction | far.x << 3 | far.y << 4 | far.z << 5),
                            .color = colors[i & 3],
                            .emission = emission,
                            .surface = surface});
    }
}

} // namespace Korvane::Voxels
