#include "game/voxels/BitMesher.h"

#include <algorithm>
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

constexpr uint8_t Nothing[16] = {};
constexpr int Strides[3] = {1, 16, 16 * 17}; ///< between neighbours in `cells`

} // namespace

BitMesher::BitMesher(const VoxelMeshJob& j) : job(j), extent(j.End() - j.chunkMin), corner(j.chunkMin.x | static_cast<uint64_t>(j.chunkMin.y) << 16 | static_cast<uint64_t>(j.chunkMin.z) << 32)
{
    Gather();
    FindFaces();
    if (std::all_of(layers.begin(), layers.end(), [](uint16_t some) { return some == 0; }))
        return;
    Compare();
    GatherHeat();
    Turn();
}

void BitMesher::Gather()
{
    const Int3 chunk = job.chunkMin / Size;
    const auto nowhere = VoxelStore::Reader::Uniform(job.outsideSolid);
    VoxelStore::Reader::Cells pages[3][3][3];
    for (int z = 0; z < 3; ++z)
        for (int y = 0; y < 3; ++y)
            for (int x = 0; x < 3; ++x) {
                const Int3 page = chunk + Int3{x, y, z} - 1;
                const bool inside = glm::all(glm::greaterThanEqual(page, Int3{0})) && glm::all(glm::lessThan(page * Size, job.dims));
                pages[z][y][x] = inside ? job.voxels.CellsOf(page) : nowhere;
            }

    View &x = views[0], &y = views[1], &z = views[2];
    for (int i = 0; i < Padded; ++i)
        y.solid[i][0] = y.solid[i][Padded - 1] = z.solid[0][i] = z.solid[Padded - 1][i] = 0;
    for (int k = 0; k < Padded; ++k)
        for (int j = 0; j < Padded; ++j) {
            uint8_t row[Size], left = job.outsideSolid, right = left;
            const Int3 at = job.chunkMin + Int3{0, j - 1, k - 1};
            if (at.y >= job.dims.y || at.z >= job.dims.z) {
                std::memset(row, job.outsideSolid, Size);
            } else {
                const auto* near = pages[(k + Size - 1) / Size][(j + Size - 1) / Size];
                const auto rowOf = [&](int page) { return near[page].first + (at.y & 15) * near[page].row + (at.z & 15) * near[page].layer; };
                left = rowOf(0)[chunk.x > 0 ? Size - 1 : 0];
                if (extent.x == Size) {
                    std::memcpy(row, rowOf(1), Size);
                    right = *rowOf(2);
                } else {
                    std::memset(row, job.outsideSolid, Size);
                    std::memcpy(row, rowOf(1), extent.x);
                }
            }
            const uint32_t first = left != 0, last = right != 0;
            x.solid[k][j] = first | (BitRows::Equal(row, Nothing) ^ 0xFFFFu) << 1 | last << (Padded - 1);
            y.solid[k][0] |= first << j;
            y.solid[k][Padded - 1] |= last << j;
            z.solid[0][j] |= first << k;
            z.solid[Padded - 1][j] |= last << k;
            if (k > 0 && j > 0)
                std::memcpy(cells[k - 1][j - 1], row, Size);
        }
}

void BitMesher::FindFaces()
{
    const auto& solid = views[0].solid;
    uint32_t right = 0, left = 0;
    for (int z = 1; z <= Size; ++z)
        for (int y = 1; y <= Size; ++y) {
            const uint32_t row = solid[z][y], inner = row & 0x1FFFE;
            right |= row & ~(row >> 1);
            left |= row & ~(row << 1);
            layers[2] |= ((inner & ~solid[z][y + 1]) != 0) << (y - 1);
            layers[3] |= ((inner & ~solid[z][y - 1]) != 0) << (y - 1);
            layers[4] |= ((inner & ~solid[z + 1][y]) != 0) << (z - 1);
            layers[5] |= ((inner & ~solid[z - 1][y]) != 0) << (z - 1);
        }
    layers[0] = static_cast<uint16_t>(right >> 1);
    layers[1] = static_cast<uint16_t>(left >> 1);
}

void BitMesher::Compare()
{
    View& view = views[0];
    for (int z = 0; z < Size; ++z)
        for (int y = 0; y < Size; ++y) {
            const uint8_t* row = cells[z][y];
            view.sameU[z][y] = BitRows::Equal(row, row + 1); // a quad never goes on behind the row's end
            view.sameB[z][y] = BitRows::Equal(row, cells[z][y + 1]);
            view.sameA[z][y] = BitRows::Equal(row, cells[z + 1][y]);
        }
}

void BitMesher::GatherHeat()
{
    Cube marked{};
    uint8_t uniform = 1;
    cold = job.heat.IsUniform(job.chunkMin / Size, uniform) && uniform == 0;
    if (!cold) {
        cold = true;
        const auto source = job.heat.CellsOf(job.chunkMin / Size);
        std::memset(heat, 0, sizeof heat);
        for (int z = 0; z < extent.z; ++z)
            for (int y = 0; y < extent.y; ++y) {
                std::memcpy(heat[z][y], source.first + y * source.row + z * source.layer, extent.x);
                cold &= std::memcmp(heat[z][y], Nothing, Size) == 0;
            }
    }
    if (!cold) {
        for (int z = 0; z < Size; ++z)
            for (int y = 0; y < Size; ++y) {
                uint16_t hot = 0, scorched = 0;
                for (int x = 0; x < Size; ++x) {
                    hot |= (heat[z][y][x] > 1) << x;
                    scorched |= (heat[z][y][x] & 1) << x;
                }
                views[0].hot[z][y] = hot;
                marked[z][y] = scorched;
            }
        Part(marked);
    }

    // Cells within the graded room look unlike those outside it.
    const Int3 from = glm::max(job.roomMin - job.chunkMin, Int3{0}), to = glm::min(job.roomMax - job.chunkMin, extent);
    inRoom = glm::all(glm::lessThan(from, to));
    if (!inRoom || (from == Int3{0} && to == extent))
        return;
    marked = {};
    for (int z = from.z; z < to.z; ++z)
        for (int y = from.y; y < to.y; ++y)
            for (int x = from.x; x < to.x; ++x)
                marked[z][y] |= job.Graded(job.chunkMin + Int3{x, y, z}, cells[z][y][x]) << x;
    Part(marked);
}

/// Marked cells no longer look like unmarked ones.
void BitMesher::Part(const Cube& marked)
{
    View& view = views[0];
    for (int z = 0; z < Size; ++z)
        for (int y = 0; y < Size; ++y) {
            const uint16_t row = marked[z][y];
            view.sameU[z][y] &= ~(row ^ row >> 1);
            view.sameB[z][y] &= ~(row ^ marked[z][std::min(y + 1, Size - 1)]);
            view.sameA[z][y] &= ~(row ^ marked[std::min(z + 1, Size - 1)][y]);
        }
}

/// Makes the views along y and z from the one along x.
void BitMesher::Turn()
{
    const View& x = views[0];
    View &y = views[1], &z = views[2];
    y.sameU = BitRows::SwapXY(x.sameB);
    y.sameA = BitRows::SwapXY(x.sameA);
    y.sameB = BitRows::SwapXY(x.sameU);
    z.sameU = BitRows::SwapXZ(x.sameA);
    z.sameA = BitRows::SwapXZ(x.sameU);
    z.sameB = BitRows::SwapXZ(x.sameB);
    if (!cold) {
        y.hot = BitRows::SwapXY(x.hot);
        z.hot = BitRows::SwapXZ(x.hot);
    }

    Cube inner;
    for (int k = 0; k < Size; ++k)
        for (int j = 0; j < Size; ++j)
            inner[k][j] = static_cast<uint16_t>(x.solid[k + 1][j + 1] >> 1);
    const Cube innerY = BitRows::SwapXY(inner), innerZ = BitRows::SwapXZ(inner);
    static constexpr uint32_t Bit[Size] = {2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 8192, 16384, 32768, 65536};
    constexpr uint32_t Last = 1 << (Padded - 1);
    for (int k = 0; k < Size; ++k) {
        const uint32_t below = x.solid[k + 1][0], above = x.solid[k + 1][Padded - 1];
        for (int i = 0; i < Size; ++i)
            y.solid[k + 1][i + 1] = innerY[k][i] << 1 | (below & Bit[i] ? 1 : 0) | (above & Bit[i] ? Last : 0);
        for (int j = 0; j < Size; ++j)
            z.solid[k + 1][j + 1] = innerZ[k][j] << 1 | (x.solid[0][j + 1] & Bit[k] ? 1 : 0) | (x.solid[Padded - 1][j + 1] & Bit[k] ? Last : 0);
    }
    for (const int end : {0, Padded - 1})
        for (int i = 1; i <= Size; ++i) {
            y.solid[end][i] = z.solid[i][end] = 0;
            for (int j = 0; j < Padded; ++j) {
                y.solid[end][i] |= (x.solid[end][j] >> i & 1) << j;
                z.solid[i][end] |= (x.solid[j][end] >> i & 1) << j;
            }
        }
}

ChunkMask BitMesher::Solid() const
{
    ChunkMask mask{};
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y)
            mask[y | z << 4] = static_cast<uint16_t>(views[0].solid[z + 1][y + 1] >> 1 & ((1 << extent.x) - 1));
    return mask;
}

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
        slice.faces[v] = v < extent[way.v] ? static_cast<uint16_t>(here[(v + 1) * row] >> 1) & ~slice.front[1][v + 1] & inside : 0;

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
    const auto shade = [&](Square (&open)[2], int u, int v) {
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
        if (!lampsAmong(faces & ~(slice.sameU[v] & faces >> 1))) // one of each stretch of equals is enough to see that there are none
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
    const uint64_t base = along(way.n, slice.layer + (way.step > 0)) + along(way.u, u) + along(way.v, v);
    const uint64_t across = along(way.u, width), up = along(way.v, height);
    const uint64_t places[4] = {base, base + up, base + up + across, base + across};

    int corners[4];
    for (int i = 0; i < 4; ++i)
        corners[i] = (slice.open[i][0][v] >> u & 1) | (slice.open[i][1][v] >> u & 1) << 1;
    const int first = corners[0] + corners[2] < corners[1] + corners[3] ? 1 : 0;
    for (int i = first; i < first + 4; ++i) {
        const uint64_t local = places[i & 3], place = corner + local;
        const uint64_t far = (local >> 4 & 1) << 3 | (local >> 20 & 1) << 4 | (local >> 36 & 1) << 5; // 16 cells from the chunk's corner
        CellVertex& vertex = *next++;
        vertex.x = static_cast<uint16_t>(place);
        vertex.y = static_cast<uint16_t>(place >> 16);
        vertex.z = static_cast<uint16_t>(place >> 32);
        vertex.face = static_cast<uint16_t>(slice.direction | far);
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
    if (hot > 1)
        return hotLook = job.Colors(type, hot, graded);
    VoxelMeshJob::Look& look = looks[type][hot][graded];
    if (const size_t number = type * 4 + hot * 2 + graded; !known[number]) {
        known[number] = true;
        look = job.Colors(type, hot, graded);
    }
    return look;
}

} // namespace Korvane::Voxels
