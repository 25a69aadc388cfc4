#include "game/voxels/BitMesher.h"

#include <bit>

namespace Korvane::Voxels {

namespace {

/// Where the faces of a direction lie in a view, and the axes across which its quads spread (as `PlainMesher` has them).
struct Direction {
    int view;
    bool layerIsB; ///< rows follow `a` and layers `b`, or the other way round
    int step;      ///< to the layer in front
    int n, u, v;
};
constexpr Direction Directions[6] = {
    {2, false, 1, 0, 2, 1}, {1, true, -1, 0, 1, 2}, {0, true, 1, 1, 0, 2},
    {2, true, -1, 1, 2, 0}, {1, false, 1, 2, 1, 0}, {0, false, -1, 2, 0, 1},
};

constexpr int Strides[3] = {1, 16, 16 * 17}; ///< between neighbours in `cells`

} // namespace

CellFaces BitMesher::Mesh(bool darkCorners)
{
    static thread_local std::vector<CellVertex> scratch; // as large as this worker's busiest chunk
    const auto used = [&] { return next - scratch.data(); };
    next = scratch.data();

    CellFaces faces;
    Slice slice;
    for (slice.direction = 0; slice.direction < 6; ++slice.direction) {
        faces.starts[slice.direction] = static_cast<uint32_t>(used());
        for (slice.layer = 0; slice.layer < Size; ++slice.layer) {
            if (!(layers[slice.direction] >> slice.layer & 1))
                continue;
            Cut(slice);
            if (darkCorners)
                ShadeCorners(slice);
            else
                std::memset(slice.open, 0xFF, sizeof slice.open);
            if (const size_t most = used() + Size * Size * 4; most > scratch.size()) {
                const auto before = used();
                scratch.resize(most * 2);
                next = scratch.data() + before;
            }
            AddFaces(slice);
        }
    }
    faces.starts[6] = static_cast<uint32_t>(used());
    faces.vertices.assign(scratch.data(), next);
    return faces;
}

void BitMesher::Cut(Slice& slice) const
{
    const Direction& way = Directions[slice.direction];
    const View& view = views[way.view];
    const int layer = slice.layer;
    const auto inside = static_cast<uint16_t>(layer < extent[way.n] ? (1 << extent[way.u]) - 1 : 0);
    const uint32_t* here = way.layerIsB ? &view.solid[0][layer + 1] : &view.solid[layer + 1][0];
    const int row = way.layerIsB ? Padded : 1, ahead = way.step * (way.layerIsB ? 1 : Padded);
    for (int v = 0; v < Padded; ++v)
        for (int shift = 0; shift < 3; ++shift)
            slice.front[shift][v] = static_cast<uint16_t>(here[v * row + ahead] >> shift);
    for (int v = 0; v < Size; ++v)
        slice.faces[v] =
            v < extent[way.v] ? static_cast<uint16_t>(here[(v + 1) * row] >> 1) & ~slice.front[1][v + 1] & inside : 0;

    const auto cut = [&](const Cube& cube, Square& rows) {
        if (!way.layerIsB)
            rows = cube[layer];
        else
            for (int v = 0; v < Size; ++v)
                rows[v] = cube[v][layer];
    };
    cut(view.sameU, slice.sameU);
    cut(way.layerIsB ? view.sameA : view.sameB, slice.sameV);
    if (cold)
        slice.single = {};
    else
        cut(view.hot, slice.single);
}

void BitMesher::ShadeCorners(Slice& slice) const
{
    // The two cells beside a corner and the one across, in the layer before the faces; u and v are 0 or 2.
    const auto shade = [&](Square(&open)[2], int u, int v) {
        for (int i = 0; i < Size; ++i) {
            const uint16_t side1 = slice.front[u][i + 1], side2 = slice.front[1][i + v], across = slice.front[u][i + v];
            const uint16_t wedged = side1 & side2;
            open[0][i] = ~((side1 ^ side2 ^ across) | wedged);
            open[1][i] = ~(wedged | (across & (side1 | side2)));
        }
    };
    shade(slice.open[0], 0, 0);
    shade(slice.open[1], 0, 2);
    shade(slice.open[2], 2, 2);
    shade(slice.open[3], 2, 0);
    LightLamps(slice);

    Square slopesU{}, slopesV{}, unlikeU{}, unlikeV{};
    for (int bit = 0; bit < 2; ++bit) {
        const Square &a = slice.open[0][bit], &b = slice.open[1][bit], &c = slice.open[2][bit], &d = slice.open[3][bit];
        for (int v = 0; v < Size; ++v) {
            slopesU[v] |= (b[v] ^ c[v]) | (a[v] ^ d[v]);
            slopesV[v] |= (a[v] ^ b[v]) | (c[v] ^ d[v]);
            unlikeU[v] |= (a[v] ^ a[v] >> 1) | (b[v] ^ b[v] >> 1) | (c[v] ^ c[v] >> 1) | (d[v] ^ d[v] >> 1);
        }
        for (int v = 0; v < Size - 1; ++v)
            unlikeV[v] |= (a[v] ^ a[v + 1]) | (b[v] ^ b[v + 1]) | (c[v] ^ c[v + 1]) | (d[v] ^ d[v + 1]);
    }
    for (int v = 0; v < Size; ++v) {
        slice.sameU[v] &= ~(slopesU[v] | unlikeU[v]);
        slice.sameV[v] &= ~(slopesV[v] | unlikeV[v]);
        slice.single[v] |= slopesU[v] & slopesV[v];
    }
}

/// Glowing cells have no dark corners.
void BitMesher::LightLamps(Slice& slice) const
{
    const Direction& way = Directions[slice.direction];
    const uint8_t* first = &cells[0][0][0] + slice.layer * Strides[way.n];
    for (int v = 0; v < Size; ++v) {
        const auto lampsAmong = [&](uint32_t some) {
            uint16_t lamps = 0;
            for (; some; some &= some - 1)
                if (VoxelMeshJob::IsGlowing(job.palette[first[std::countr_zero(some) * Strides[way.u] + v * Strides[way.v]]]))
                    lamps |= some & -some;
            return lamps;
        };
        const uint16_t faces = slice.faces[v];
        if (!lampsAmong(faces &
                        ~(slice.sameU[v] & faces >> 1))) // one of each stretch of equals is enough to see that there are none
            continue;
        const uint16_t lit = lampsAmong(faces);
        for (auto& corner : slice.open)
            for (Square& bit : corner)
                bit[v] |= lit;
    }
}

void BitMesher::AddFaces(Slice& slice)
{
    Square& faces = slice.faces;
    for (int v = 0; v < Size; ++v) {
        for (uint32_t rest = faces[v] & slice.single[v]; rest; rest &= rest - 1)
            AddQuad(slice, std::countr_zero(rest), v, 1, 1);
        faces[v] &= ~slice.single[v];
    }
    for (int v = 0; v < Size; ++v)
        while (faces[v]) {
            const int u = std::countr_zero(faces[v]);
            const int width = 1 + std::countr_one(static_cast<uint32_t>(slice.sameU[v] & faces[v] >> 1) >> u);
            const auto run = static_cast<uint16_t>(((1u << width) - 1) << u);
            faces[v] &= ~run;
            int height = 1;
            for (; v + height < Size && (slice.sameV[v + height - 1] & faces[v + height] & run) == run; ++height)
                faces[v + height] &= ~run;
            AddQuad(slice, u, v, width, height);
        }
}

void BitMesher::AddQuad(const Slice& slice, int u, int v, int width, int height)
{
    const Direction& way = Directions[slice.direction];
    const VoxelMeshJob::Look& look = LookOf(slice.layer * Strides[way.n] + u * Strides[way.u] + v * Strides[way.v]);

    // Places as x, y and z in 16 bits each: one sum moves all three.
    const auto along = [](int axis, int cells) { return static_cast<uint64_t>(cells) << 16 * axis; };
    const uint64_t corner = along(0, job.chunkMin.x) + along(1, job.chunkMin.y) + along(2, job.chunkMin.z);
    const uint64_t base = along(way.n, slice.layer + (way.step > 0)) + along(way.u, u) + along(way.v, v);
    const uint64_t across = along(way.u, width), up = along(way.v, height);
    const uint64_t places[4] = {base, base + up, base + up + across, base + across};
    const int farU = 8 << way.u, farV = 8 << way.v, ends[4] = {0, farV, farV | farU, farU};

    int corners[4];
    for (int i = 0; i < 4; ++i)
        corners[i] = (slice.open[i][0][v] >> u & 1) | (slice.open[i][1][v] >> u & 1) << 1;
    const int first = corners[0] + corners[2] < corners[1] + corners[3] ? 1 : 0;
    for (int i = first; i < first + 4; ++i) {
        const uint64_t place = corner + places[i & 3];
        CellVertex& vertex = *next++;
        vertex.x = static_cast<uint16_t>(place);
        vertex.y = static_cast<uint16_t>(place >> 16);
        vertex.z = static_cast<uint16_t>(place >> 32);
        vertex.face = static_cast<uint16_t>(slice.direction | ends[i & 3]);
        vertex.color = look.color[corners[i & 3]];
        vertex.emission = look.emission;
        vertex.surface = look.surface;
    }
}

/// Of the cell at an offset into `cells`.
const VoxelMeshJob::Look& BitMesher::LookOf(int offset)
{
    const uint8_t type = (&cells[0][0][0])[offset], hot = cold ? 0 : (&heat[0][0][0])[offset];
    const Int3 cell = job.chunkMin + Int3{offset % Size, offset / Size % (Size + 1), offset / (Size * (Size + 1))};
    const bool graded = inRoom && job.Graded(cell, type);
    if (hot > 1 || type >= VoxelPalette::Count) // the latter names no material
        return hotLook = job.Colors(type, hot, graded);
    VoxelMeshJob::Look& look = looks[type][hot][graded];
    if (const size_t number = type * 4 + hot * 2 + graded; !known[number]) {
        known[number] = true;
        look = job.Colors(type, hot, graded);
    }
    return look;
}

} // namespace Korvane::Voxels
