#include "game/voxels/BitMesher.h"

#include <bit>
#include <bitset>

namespace Korvane::Voxels {

using Engine::CellPatch;

namespace {

constexpr int Strides[3] = {1, 16, 16 * 16}; ///< between neighbours in `cells`

} // namespace

CellChunk BitMesher::Mesh()
{
    if (layers == decltype(layers){})
        return {};
    FaceWriter faces(job);
    Slice slice;
    for (slice.direction = 0; slice.direction < 6; ++slice.direction) {
        faces.Begin(slice.direction);
        for (slice.layer = extent[slice.direction / 2] - 1; slice.layer >= 0; --slice.layer) {
            if (!(layers[slice.direction] >> slice.layer & 1))
                continue;
            Cut(slice);
            slice.faces[CellChunk::Hot] = slice.faces[CellChunk::Special] = {};
            if (!cold)
                TakeHot(slice, faces);
            if (job.ambientOcclusion)
                ShadeCorners(slice);
            else
                std::memset(slice.corners, FaceWriter::Open, sizeof slice.corners);
            if (!job.greedy && !cold)
                BurnCorners(slice);
            AddFaces(slice, CellChunk::Plain, faces);
            AddFaces(slice, CellChunk::Hot, faces);
            AddSpecial(slice, faces);
        }
    }
    return faces.Finish();
}

void BitMesher::Cut(Slice& slice) const
{
    const int normal = slice.direction / 2, layer = slice.layer + 1, ahead = layer + (slice.direction % 2 ? -1 : 1);
    for (int v = 0; v < Padded; ++v) {
        const uint32_t here = normal == 0 ? alongY[v][layer] : normal == 1 ? alongX[v][layer] : alongX[layer][v];
        const uint32_t front = normal == 0 ? alongY[v][ahead] : normal == 1 ? alongX[v][ahead] : alongX[ahead][v];
        for (int shift = 0; shift < 3; ++shift) {
            slice.here[shift][v] = static_cast<uint16_t>(here >> shift);
            slice.front[shift][v] = static_cast<uint16_t>(front >> shift);
        }
    }
    const int across = extent[FaceWriter::Across[normal]], up = extent[FaceWriter::Up[normal]];
    const auto inside = static_cast<uint16_t>((1 << across) - 1);
    Square& faces = slice.faces[CellChunk::Plain];
    for (int v = 0; v < Size; ++v)
        faces[v] = v < up ? slice.here[1][v + 1] & ~slice.front[1][v + 1] & inside : 0;
}

/// Hot cells have faces of their own, unless they also glow without it.
void BitMesher::TakeHot(Slice& slice, const FaceWriter& to) const
{
    const int normal = slice.direction / 2, u = Strides[FaceWriter::Across[normal]], v = Strides[FaceWriter::Up[normal]];
    for (int row = 0; row < Size; ++row)
        for (uint32_t rest = slice.faces[CellChunk::Plain][row]; rest; rest &= rest - 1) {
            const int offset = slice.layer * Strides[normal] + std::countr_zero(rest) * u + row * v;
            if (to.KindOf((&cells[0][0][0])[offset], (&heat[0][0][0])[offset]) == CellChunk::Hot)
                slice.faces[CellChunk::Hot][row] |= static_cast<uint16_t>(rest & -rest);
        }
    for (int row = 0; row < Size; ++row)
        slice.faces[CellChunk::Plain][row] &= ~slice.faces[CellChunk::Hot][row];
}

void BitMesher::ShadeCorners(Slice& slice) const
{
    for (int row = 0; row < Size; ++row) {
        if (!(slice.faces[CellChunk::Plain][row] | slice.faces[CellChunk::Hot][row]))
            continue;
        // The two cells beside a corner and the one across, in the layer before the faces: a low and a high bit for each.
        std::array<uint16_t, 8> bits;
        for (int corner = 0; corner < 4; ++corner) {
            const int u = corner & 1 ? 2 : 0, v = corner & 2 ? 2 : 0;
            const uint16_t side1 = slice.front[u][row + 1], side2 = slice.front[1][row + v], across = slice.front[u][row + v];
            const uint16_t wedged = side1 & side2;
            bits[2 * corner] = ~((side1 ^ side2 ^ across) | wedged);
            bits[2 * corner + 1] = ~(wedged | (across & (side1 | side2)));
        }
        BitRows::Gather(bits, slice.corners[row]);
    }
}

void BitMesher::BurnCorners(Slice& slice) const
{
    const int normal = slice.direction / 2, u = Strides[FaceWriter::Across[normal]], v = Strides[FaceWriter::Up[normal]];
    for (int row = 0; row < Size; ++row)
        for (int i = 0; i < Size; ++i)
            if ((&heat[0][0][0])[slice.layer * Strides[normal] + i * u + row * v] & 1) {
                const auto solid = [&](int column, int line) { return slice.here[column][line] >> i & 1; };
                slice.corners[row][i] = FaceWriter::Burnt(slice.corners[row][i], solid(0, row + 1), solid(2, row + 1),
                                                          solid(1, row), solid(1, row + 2));
            }
}

/// What glows or has a pattern shares a face only with its like: the level switches lamps, not single cells.
void BitMesher::AddSpecial(Slice& slice, FaceWriter& to) const
{
    const int normal = slice.direction / 2, u = Strides[FaceWriter::Across[normal]], v = Strides[FaceWriter::Up[normal]];
    const uint8_t* types = &cells[0][0][0] + slice.layer * Strides[normal];
    const Square all = slice.faces[CellChunk::Special];
    std::bitset<256> done;
    for (int row = 0; row < Size; ++row)
        for (uint32_t rest = all[row]; rest; rest &= rest - 1) {
            const uint8_t type = types[std::countr_zero(rest) * u + row * v];
            if (done[type])
                continue;
            done[type] = true;
            Square& alike = slice.faces[CellChunk::Special];
            alike = {};
            for (int line = row; line < Size; ++line)
                for (uint32_t some = all[line]; some; some &= some - 1)
                    if (types[std::countr_zero(some) * u + line * v] == type)
                        alike[line] |= static_cast<uint16_t>(some & -some);
            AddFaces(slice, CellChunk::Special, to);
        }
}

/// Makes rectangles of a slice's faces, whatever their colours.
void BitMesher::AddFaces(Slice& slice, CellChunk::Kind kind, FaceWriter& to) const
{
    const int normal = slice.direction / 2, u = FaceWriter::Across[normal], v = FaceWriter::Up[normal];
    Square &faces = slice.faces[kind], ground = faces;
    if (kind == CellChunk::Plain) {
        slice.plain = faces;
        const auto inside = static_cast<uint16_t>((1 << extent[u]) - 1);
        if (!job.endsWhereHidden)
            for (int row = 0; row < extent[v]; ++row)
                ground[row] = slice.here[1][row + 1] & ~slice.faces[CellChunk::Hot][row] & inside;
    }
    for (int row = 0; row < Size; ++row)
        while (faces[row]) {
            const CellPatch patch = CellPatch::Take(faces, ground, row);
            Int3 corner = job.chunkMin;
            corner[normal] += slice.layer;
            corner[u] += patch.first;
            corner[v] += row;
            Dress(slice, kind, patch, to, to.Add(kind, corner, patch.across, patch.up));
        }
}

/// Writes what the cells of a face look like, and notes which have a light or a pattern of their own.
void BitMesher::Dress(Slice& slice, CellChunk::Kind kind, const CellPatch& patch, const FaceWriter& from, CellLook* looks) const
{
    const int normal = slice.direction / 2, u = FaceWriter::Across[normal], v = FaceWriter::Up[normal];
    const VoxelColors& colors = from.Colors();
    const bool simple = kind == CellChunk::Plain && cold && !from.RoomEnds();
    for (int row = patch.row; row < patch.row + patch.up; ++row, looks += patch.across) {
        const uint8_t* types = &cells[0][0][0] + slice.layer * Strides[normal] + row * Strides[v];
        const uint8_t* corners = slice.corners[row];
        const uint64_t shown = patch.Run() & (kind == CellChunk::Plain ? slice.plain[row] : 0xFFFF);
        for (uint64_t rest = shown; rest; rest &= rest - 1) {
            const int place = std::countr_zero(rest);
            const uint8_t type = types[place * Strides[u]];
            CellLook& look = looks[place - patch.first];
            if (simple) {
                look = {colors.numbers[type], corners[place]};
            } else {
                Int3 cell;
                cell[normal] = slice.layer, cell[u] = place, cell[v] = row;
                look = from.Look(job.chunkMin + cell, type, cold ? 0 : heat[cell.z][cell.y][cell.x], corners[place]);
            }
            if (kind == CellChunk::Plain && colors.special[type])
                slice.faces[CellChunk::Special][row] |= static_cast<uint16_t>(1 << place);
        }
    }
}

} // namespace Korvane::Voxels
