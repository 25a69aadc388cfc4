#include "engine/physics/CellCasts.h"

#include "engine/physics/RoundedBox.h"

#include <bit>

namespace Engine::CellCasts {
namespace {

constexpr int Size = SolidityGrid::ChunkSize;
/// Share of a way that leads into a cell by rounding alone, when it runs along its edge. Moving bodies overlook half of it,
/// but they would overlook the cells behind, too.
constexpr float Gliding = 2e-6f;

/// Goes from cell to cell along a line and reports every change between open and solid. A uniform chunk is crossed in
/// one stride. `found` answers whether it has seen enough.
template <class Found> void Walk(const SolidityGrid& grid, Vec3 origin, Vec3 motion, bool backFaces, Found&& found)
{
    const Int3 cells = grid.Cells();
    Int3 way{0};
    Vec3 inverse{0};
    float from = 0, to = 1;
    for (int axis = 0; axis < 3; ++axis) {
        if (std::abs(motion[axis]) < 1e-12f) {
            motion[axis] = 0;
            if (origin[axis] < 0 || origin[axis] >= cells[axis])
                return;
            continue;
        }
        way[axis] = motion[axis] > 0 ? 1 : -1;
        inverse[axis] = 1 / motion[axis];
        // Half a cell of air around the grid: a border cell is entered like any other.
        const float a = (-0.5f - origin[axis]) * inverse[axis], b = (cells[axis] + 0.5f - origin[axis]) * inverse[axis];
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
    }
    if (!(from <= to) || way == Int3{0})
        return;

    Int3 cell = Floor(origin + motion * from);
    Vec3 next{INFINITY}; // where the line leaves the cell on each axis
    auto leaves = [&](int axis) { return way[axis] ? (cell[axis] + (way[axis] > 0) - origin[axis]) * inverse[axis] : INFINITY; };
    for (int axis = 0; axis < 3; ++axis)
        next[axis] = leaves(axis);

    bool inside = grid.IsSolid(cell);
    auto changed = [&](bool solid, int axis, float at) {
        inside = solid;
        if (!solid && !backFaces)
            return false;
        Face face{at, axis, -way[axis], cell, !solid};
        if (!solid) {
            face.cell[axis] -= way[axis];
            face.side = way[axis];
        }
        return found(face);
    };

    for (;;) {
        const Int3 chunk = cell >> 4;
        const int kind = grid.ChunkAt(chunk.x, chunk.y, chunk.z);
        if (kind < 0) {
            int axis = 0;
            float at = INFINITY;
            for (int a = 0; a < 3; ++a)
                if (way[a]) {
                    const float border = (((chunk[a] + (way[a] > 0)) << 4) - origin[a]) * inverse[a];
                    if (border < at)
                        at = border, axis = a;
                }
            if (at > to)
                return;
            for (int a = 0; a < 3; ++a) {
                const int low = chunk[a] << 4, high = low + Size - 1;
                if (a == axis)
                    cell[a] = way[a] > 0 ? high + 1 : low - 1;
                else if (way[a]) { // rounding must neither leave the chunk nor go back
                    const int there = std::clamp(Floor(origin[a] + motion[a] * at), low, high);
                    cell[a] = way[a] > 0 ? std::max(cell[a], there) : std::min(cell[a], there);
                }
                next[a] = leaves(a);
            }
            const bool solid = grid.IsSolid(cell);
            if (solid != inside && changed(solid, axis, at))
                return;
            continue;
        }

        const ChunkMask& mask = grid.Mask(kind);
        for (bool within = true; within;) {
            const int axis = next.x < next.y ? (next.x < next.z ? 0 : 2) : (next.y < next.z ? 1 : 2);
            const float at = next[axis];
            if (at > to)
                return;
            cell[axis] += way[axis];
            next[axis] = leaves(axis);
            within = cell[axis] >> 4 == chunk[axis];
            const bool solid = within ? mask[(cell.y & 15) | (cell.z & 15) << 4] >> (cell.x & 15) & 1 : grid.IsSolid(cell);
            if (solid != inside && changed(solid, axis, at))
                return;
        }
    }
}

/// The cells of the grid that a box touches; false if there are none.
bool CellsWithin(const SolidityGrid& grid, Vec3 min, Vec3 max, Int3& first, Int3& last)
{
    const Vec3 end{grid.Cells() - 1}; // compared as numbers with a point: a box may lie farther out than cells can be counted
    if (glm::any(glm::greaterThan(min, end + 1.0f)) || glm::any(glm::lessThan(max, Vec3{0})))
        return false;
    first = Floor(glm::clamp(min, Vec3{0}, end));
    last = Floor(glm::clamp(max, Vec3{0}, end));
    return true;
}

/// Up to 64 cells of a row along x, from x0 to x1.
uint64_t Bits(const SolidityGrid& grid, int x0, int x1, int y, int z)
{
    uint64_t bits = 0;
    for (int chunk = x0 >> 4; chunk <= x1 >> 4; ++chunk) {
        const int shift = chunk * Size - x0;
        const uint64_t row = grid.Row(chunk, y, z);
        bits |= shift >= 0 ? row << shift : row >> -shift;
    }
    return bits;
}

bool AnySolidChunk(const SolidityGrid& grid, Int3 first, Int3 last)
{
    for (int z = first.z >> 4; z <= last.z >> 4; ++z)
        for (int y = first.y >> 4; y <= last.y >> 4; ++y)
            for (int x = first.x >> 4; x <= last.x >> 4; ++x)
                if (grid.ChunkAt(x, y, z) != SolidityGrid::Open)
                    return true;
    return false;
}

/// Solid cells within a box that have an open face which looks against `motion` (any open face, if it is zero).
template <class Visit> void OpenCells(const SolidityGrid& grid, Vec3 min, Vec3 max, Vec3 motion, Visit&& visit)
{
    Int3 first, last;
    if (!CellsWithin(grid, min, max, first, last) || !AnySolidChunk(grid, first, last))
        return;
    constexpr int Stretch = 60; // with a neighbour on both sides it still fits 64 bits
    for (int x0 = first.x; x0 <= last.x; x0 += Stretch) {
        const int x1 = std::min(last.x, x0 + Stretch - 1);
        const uint64_t wanted = ((uint64_t{1} << (x1 - x0 + 1)) - 1) << 1;
        auto row = [&](int y, int z) { return Bits(grid, x0 - 1, x1 + 1, y, z); };
        for (int z = first.z; z <= last.z; ++z)
            for (int y = first.y; y <= last.y; ++y) {
                const uint64_t solid = row(y, z);
                if (!(solid & wanted))
                    continue;
                uint64_t open = 0;
                if (motion.x >= 0)
                    open |= ~(solid << 1);
                if (motion.x <= 0)
                    open |= ~(solid >> 1);
                if (motion.y >= 0)
                    open |= ~row(y - 1, z);
                if (motion.y <= 0)
                    open |= ~row(y + 1, z);
                if (motion.z >= 0)
                    open |= ~row(y, z - 1);
                if (motion.z <= 0)
                    open |= ~row(y, z + 1);
                for (uint64_t left = solid & wanted & open; left; left &= left - 1)
                    visit(Int3{x0 - 1 + std::countr_zero(left), y, z});
            }
    }
}

/// From the nearest point of a cell to `point`. Parts that lead through a solid neighbour are left out: that one is
/// felt instead, and a flat wall has no seams. Zero where the neighbours cover the cell.
Vec3 AwayFrom(const SolidityGrid& grid, Int3 cell, Vec3 point)
{
    Vec3 away{0};
    for (int axis = 0; axis < 3; ++axis) {
        const float low = static_cast<float>(cell[axis]), high = low + 1;
        if (point[axis] >= low && point[axis] <= high)
            continue;
        const int side = point[axis] < low ? -1 : 1;
        Int3 neighbour = cell;
        neighbour[axis] += side;
        if (!grid.IsSolid(neighbour))
            away[axis] = point[axis] - (side < 0 ? low : high);
    }
    const float length = glm::length(away);
    return length > 1e-9f ? away / length : Vec3{0};
}

float SquaredDistance(Int3 cell, Vec3 point)
{
    const Vec3 low{cell}, away = point - glm::clamp(point, low, low + 1.0f);
    return glm::dot(away, away);
}

} // namespace

Vec3 Face::Normal() const
{
    Vec3 normal{0};
    normal[axis] = static_cast<float>(side);
    return normal;
}

bool Line(const SolidityGrid& grid, Vec3 origin, Vec3 motion, bool backFaces, Face& hit)
{
    bool found = false;
    Walk(grid, origin, motion, backFaces, [&](const Face& face) {
        hit = face;
        return found = true;
    });
    return found;
}

void LineThroughChunks(const SolidityGrid& grid, Vec3 origin, Vec3 motion, bool backFaces, std::vector<Face>& hits)
{
    const size_t first = hits.size();
    Walk(grid, origin, motion, backFaces, [&](const Face& face) {
        // A line never comes back to a chunk it left.
        if (hits.size() == first || hits.back().cell >> 4 != face.cell >> 4)
            hits.push_back(face);
        return false;
    });
}

bool Sweep(const SolidityGrid& grid, Vec3 centre, float radius, Vec3 motion, bool overlapsToo, Touch& touch)
{
    const float length = glm::length(motion);
    if (!(length > 1e-9f))
        return false;
    // Long ways are taken in stretches, so that the first one that touches spares the rest.
    const float stretch = std::max(4.0f, 2 * radius) / length;
    float first = RoundedBox::Miss;
    for (float from = 0; from < 1 && first > from; from += stretch) {
        const Vec3 a = centre + motion * from, b = centre + motion * std::min(1.0f, from + stretch);
        OpenCells(grid, glm::min(a, b) - radius, glm::max(a, b) + radius, motion, [&](Int3 cell) {
            const float at = RoundedBox::FirstTouch(centre, radius, motion, Vec3{cell}, Vec3{cell + 1});
            if (at >= first || (!overlapsToo && at == 0 && SquaredDistance(cell, centre) < radius * radius))
                return;
            const Vec3 normal = AwayFrom(grid, cell, centre + motion * at);
            if (glm::dot(normal, motion) > -Gliding * length)
                return;
            first = at;
            touch = {at, normal, cell};
        });
    }
    return first <= 1;
}

bool Overlaps(const SolidityGrid& grid, Vec3 centre, float radius)
{
    Int3 first, last;
    if (!CellsWithin(grid, centre - radius, centre + radius, first, last))
        return false;
    const float square = radius * radius;
    for (int z = first.z >> 4; z <= last.z >> 4; ++z)
        for (int y = first.y >> 4; y <= last.y >> 4; ++y)
            for (int x = first.x >> 4; x <= last.x >> 4; ++x) {
                const int kind = grid.ChunkAt(x, y, z);
                if (kind == SolidityGrid::Open)
                    continue;
                const Vec3 low = Vec3{x, y, z} * static_cast<float>(Size), high = low + static_cast<float>(Size);
                const Vec3 near = centre - glm::clamp(centre, low, high),
                           far = glm::max(glm::abs(centre - low), glm::abs(centre - high));
                if (glm::dot(near, near) >= square)
                    continue;
                if (kind == SolidityGrid::Full || glm::dot(far, far) < square)
                    return true;
                const ChunkMask& mask = grid.Mask(kind);
                const Int3 from = glm::max(first - Int3{x, y, z} * Size, Int3{0}),
                           to = glm::min(last - Int3{x, y, z} * Size, Int3{Size - 1});
                for (int row = from.z << 4 | from.y; row <= (to.z << 4 | to.y); ++row) {
                    if (!mask[row])
                        continue;
                    const float dy = centre.y - std::clamp(centre.y, low.y + (row & 15), low.y + (row & 15) + 1);
                    const float dz = centre.z - std::clamp(centre.z, low.z + (row >> 4), low.z + (row >> 4) + 1);
                    const float left = square - dy * dy - dz * dz;
                    if (left <= 0)
                        continue;
                    const float half = std::sqrt(left), begin = centre.x - half - low.x, end = centre.x + half - low.x;
                    if (end <= 0 || begin >= Size)
                        continue;
                    const int a = std::max(0, static_cast<int>(begin)),
                              b = std::min(Size - 1, static_cast<int>(std::ceil(end)) - 1);
                    if (mask[row] >> a & ((1u << (b + 1 - a)) - 1)) // a tiny sphere on the edge of a cell is in none
                        return true;
                }
            }
    return false;
}

float WayOut(const SolidityGrid& grid, Vec3 centre, float radius, Vec3& direction)
{
    float depth = 0;
    if (!grid.IsSolid(Floor(centre))) {
        OpenCells(grid, centre - radius, centre + radius, Vec3{0}, [&](Int3 cell) {
            const float square = SquaredDistance(cell, centre);
            if (square >= radius * radius || radius - std::sqrt(square) <= depth)
                return;
            const Vec3 away = AwayFrom(grid, cell, centre);
            if (away == Vec3{0})
                return;
            depth = radius - std::sqrt(square);
            direction = away;
        });
        return depth;
    }

    float shortest = INFINITY;
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {-1, 1}) {
            Vec3 motion{0};
            motion[axis] = static_cast<float>(side * (grid.Cells()[axis] + 1));
            Face face;
            if (Line(grid, centre, motion, true, face) && face.at * std::abs(motion[axis]) < shortest) {
                shortest = face.at * std::abs(motion[axis]);
                direction = face.Normal();
            }
        }
    return shortest + radius;
}

} // namespace Engine::CellCasts
