#include "engine/render/FarShape.h"

#include "engine/render/CellPatch.h"

#include <utility>

namespace Engine {
namespace {

constexpr float WorthWhile = 0.85f; ///< share of the corners that may be left

int Towards(int direction) { return direction % 2 ? -1 : 1; }

/// Bit x of row y becomes bit y of row x: ever smaller blocks swap across the diagonal.
void Turn(std::array<uint64_t, 64>& rows)
{
    uint64_t mask = 0xFFFFFFFF;
    for (int size = 32; size; size /= 2, mask ^= mask << size)
        for (int row = 0; row < 64; row = (row + size + 1) & ~size) {
            const uint64_t differing = (rows[row] >> size ^ rows[row + size]) & mask;
            rows[row] ^= differing << size;
            rows[row + size] ^= differing;
        }
}

/// Where air lies in a gap of one or two cells, by what is solid one and two cells before it and behind it.
uint64_t Gap(uint64_t before2, uint64_t before, uint64_t behind, uint64_t behind2)
{
    return (before & (behind | behind2)) | (before2 & behind);
}

} // namespace

std::shared_ptr<const CellChunk> FarShape::Make()
{
    if (!FindSolid())
        return nullptr;
    FillGaps();
    OpenLights();
    for (int z = 0; z < size.z; ++z) {
        alongY[z] = alongX[z];
        Turn(alongY[z]);
    }
    made = std::make_shared<CellChunk>();
    made->palette = fine.palette;
    for (int kind = 0; kind < CellChunk::Kinds; ++kind)
        for (int direction = 0; direction < 6; ++direction) {
            kind == CellChunk::Plain ? AddFaces(direction) : AddLights(kind, direction);
            made->starts[kind][direction] = static_cast<uint32_t>(made->vertices.size());
            for (const CellQuad& face : faces)
                made->vertices.insert(made->vertices.end(), face.begin(), face.end());
            made->starts[kind][direction + 1] = static_cast<uint32_t>(made->vertices.size());
            faces.clear();
        }
    return made->vertices.size() < fine.vertices.size() * WorthWhile ? std::move(made) : nullptr;
}

FarShape::Area FarShape::Read(int direction, uint32_t vertex) const
{
    const CellVertex &from = fine.vertices[vertex], &to = fine.vertices[vertex + 2];
    const int u = CellQuad::Across[direction / 2], v = CellQuad::Up[direction / 2];
    return {{from.x, from.y, from.z}, {to.x, to.y, to.z}, to.Plane(u) - from.Plane(u), to.Plane(v) - from.Plane(v)};
}

const CellLook* FarShape::LooksOf(uint32_t vertex, const Area& area, int direction) const
{
    const int u = CellQuad::Across[direction / 2], v = CellQuad::Up[direction / 2];
    return &fine.skin[fine.vertices[vertex].skin + static_cast<uint32_t>(area.min[u] + area.min[v] * area.across)];
}

// ---- Shape ----------------------------------------------------------------------------------------------------------

/// Walking along x, one enters the body through each face that looks back and leaves it through the others.
bool FarShape::FindSolid()
{
    cells = {};
    for (const CellChunk::Kind kind : {CellChunk::Plain, CellChunk::Hot}) {
        for (uint32_t i = fine.starts[kind].front(); i < fine.starts[kind].back(); i += 4)
            size = glm::max(size, Int3(fine.vertices[i + 2].x, fine.vertices[i + 2].y, fine.vertices[i + 2].z));
        for (uint32_t i = fine.starts[kind][0]; i < fine.starts[kind][2]; i += 4) {
            const Area area = Read(0, i);
            const CellLook* look = LooksOf(i, area, 0);
            for (int z = area.min.z; z < area.end.z; ++z)
                for (int y = area.min.y; y < area.end.y; ++y, ++look)
                    if (look->number && area.min.x < Most)
                        cells[z][y] |= 1ull << area.min.x;
        }
    }
    uint64_t all = 0;
    for (int z = 0; z < size.z; ++z)
        for (uint64_t& row : cells[z]) {
            for (int by = 1; by < Most; by *= 2)
                row ^= row << by;
            all |= row;
        }
    // A body that is open at its edge, as a room in rock is, would come out inside out.
    for (uint32_t i = fine.starts[CellChunk::Plain][1]; i < fine.starts[CellChunk::Plain][2]; i += 4)
        if (const CellVertex& into = fine.vertices[i]; !(cells[into.z][into.y] >> into.x & 1))
            return false;
    return all != 0 && all >> 1 >> (size.x - 1) == 0;
}

void FarShape::FillGaps()
{
    alongX = {};
    static constexpr Rows Nothing{};
    const auto layer = [&](int z) -> const Rows& { return z < 0 || z >= size.z ? Nothing : cells[z]; };
    for (int z = 0; z < size.z; ++z) {
        Rows& rows = alongX[z];
        for (int y = 0; y < size.y; ++y) {
            rows[y] = cells[z][y] | Gap(layer(z - 2)[y], layer(z - 1)[y], layer(z + 1)[y], layer(z + 2)[y]);
            rows[y] |= Gap(rows[y] << 2, rows[y] << 1, rows[y] >> 1, rows[y] >> 2);
        }
        uint64_t before2 = 0, before = 0;
        for (int y = 0; y < size.y; ++y) {
            const uint64_t here = rows[y];
            rows[y] |= Gap(before2, before, y + 1 < size.y ? rows[y + 1] : 0, y + 2 < size.y ? rows[y + 2] : 0);
            before2 = std::exchange(before, here);
        }
    }
}

/// Nothing must be filled in front of what glows, nor where one looks at it aslant.
void FarShape::OpenLights()
{
    const auto open = [&](Int3 cell, Int3 step) {
        for (; glm::all(glm::greaterThanEqual(cell, Int3{0})) && glm::all(glm::lessThan(cell, size)); cell += step) {
            const uint64_t bit = 1ull << cell.x;
            if (cells[cell.z][cell.y] & bit)
                break;
            alongX[cell.z][cell.y] &= ~bit;
        }
    };
    for (const CellChunk::Kind kind : {CellChunk::Hot, CellChunk::Special})
        for (int direction = 0; direction < 6; ++direction)
            for (uint32_t i = fine.starts[kind][direction]; i < fine.starts[kind][direction + 1]; i += 4) {
                const Area area = Read(direction, i);
                const int axis = direction / 2;
                Int3 out{0}, across{0}, up{0};
                out[axis] = Towards(direction);
                across[CellQuad::Across[axis]] = up[CellQuad::Up[axis]] = 1;
                for (int row = 0; row < area.up; ++row)
                    for (int column = 0; column < area.across; ++column)
                        for (const Int3 aside : {Int3{0}, across, -across, up, -up})
                            open(area.min + glm::min(out, 0) + across * column + up * row, out + aside);
            }
}

uint64_t FarShape::Filled(int axis, int layer, int row) const
{
    if (layer < 0 || layer >= size[axis])
        return 0;
    return axis == 0 ? alongY[row][layer] : axis == 1 ? alongX[row][layer] : alongX[layer][row];
}

// ---- Faces ----------------------------------------------------------------------------------------------------------

/// Goes through the body toward the viewer and paints what each layer shows over what lies deeper, so that a filled groove looks
/// like its floor.
void FarShape::AddFaces(int direction)
{
    const int axis = direction / 2, way = Towards(direction);
    looks = {};
    std::array<uint32_t, 2> painted{}; // faces
    for (int step = 0, layer = way > 0 ? 0 : size[axis] - 1; step < size[axis]; ++step, layer += way) {
        hot = {};
        for (const CellChunk::Kind kind : {CellChunk::Plain, CellChunk::Hot}) {
            const uint32_t from = fine.starts[kind][direction], to = fine.starts[kind][direction + 1];
            for (uint32_t& i = painted[kind]; i < (to - from) / 4; ++i) {
                const uint32_t vertex = way > 0 ? to - 4 * (i + 1) : from + 4 * i;
                if (fine.vertices[vertex].Plane(axis) != layer + (way > 0))
                    break;
                Paint(kind, direction, vertex);
            }
        }
        AddLayer(direction, layer);
    }
    if (way > 0)
        std::reverse(faces.begin(), faces.end()); // from the far end to the near one, as in any chunk
}

void FarShape::Paint(CellChunk::Kind kind, int direction, uint32_t vertex)
{
    const Area area = Read(direction, vertex);
    const int u = area.min[CellQuad::Across[direction / 2]], v = area.min[CellQuad::Up[direction / 2]];
    const CellLook* look = LooksOf(vertex, area, direction);
    for (int row = v; row < v + area.up; ++row)
        for (int column = u; column < u + area.across; ++column, ++look)
            if (look->number) {
                looks[row][column] = {look->number, look->corners};
                hot[row] |= uint64_t{kind == CellChunk::Hot} << column;
            }
}

void FarShape::AddLayer(int direction, int layer)
{
    const int axis = direction / 2;
    Rows shown{}, ground{};
    for (int row = 0; row < size[CellQuad::Up[axis]]; ++row) {
        ground[row] = Filled(axis, layer, row) & ~hot[row]; // those have faces of their own
        shown[row] = ground[row] & ~Filled(axis, layer + Towards(direction), row);
    }
    for (int row = 0; row < Most; ++row)
        while (shown[row]) {
            const CellPatch patch = CellPatch::Take(shown, ground, row);
            Int3 cell;
            cell[axis] = layer;
            cell[CellQuad::Across[axis]] = patch.first;
            cell[CellQuad::Up[axis]] = row;
            faces.push_back(CellQuad::Make(direction, cell, patch.across, patch.up, static_cast<uint32_t>(made->skin.size()),
                                           true, fine.vertices[0].wear));
            // Where a gap has no floor, it looks like what is beside it.
            CellLook beside;
            for (int i = row; !beside.number && i < row + patch.up; ++i)
                for (int j = patch.first; !beside.number && j < patch.first + patch.across; ++j)
                    beside = looks[i][j];
            for (int i = row; i < row + patch.up; ++i)
                for (int j = patch.first; j < patch.first + patch.across; ++j) {
                    beside = looks[i][j].number ? looks[i][j] : beside;
                    made->skin.push_back(beside);
                }
        }
}

/// Copies glowing faces as they are.
void FarShape::AddLights(int kind, int direction)
{
    for (uint32_t i = fine.starts[kind][direction]; i < fine.starts[kind][direction + 1]; i += 4) {
        const Area area = Read(direction, i);
        const CellLook* first = LooksOf(i, area, direction);
        const auto moved = static_cast<uint32_t>(made->skin.size()) - static_cast<uint32_t>(first - fine.skin.data());
        made->skin.insert(made->skin.end(), first, first + area.across * area.up);
        CellQuad& face = faces.emplace_back();
        std::copy_n(&fine.vertices[i], 4, face.begin());
        for (CellVertex& corner : face)
            corner.skin += moved;
    }
}

} // namespace Engine
