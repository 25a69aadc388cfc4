#include "game/voxels/VoxelConnectivity.h"

#include "engine/jobs/Jobs.h"
#include "game/voxels/BitRows.h"

#include <bit>
#include <cstring>
#include <numeric>

namespace Korvane::Voxels {

namespace {

constexpr int Size = SolidityGrid::ChunkSize, Rows = Size * Size;
constexpr int ChunksAJob = 32; ///< fewer are looked at on the spot

/// The unbroken stretches of `solid` that hold a bit of `seed`.
uint16_t Stretches(unsigned solid, unsigned seed)
{
    unsigned found = 0;
    while (seed) {
        const int at = std::countr_zero(seed);
        const int from = std::bit_width(~solid & ((1u << at) - 1));
        const int end = at + std::countr_one(solid >> at);
        found |= (1u << end) - (1u << from);
        seed &= ~found;
    }
    return static_cast<uint16_t>(found);
}

/// Takes everything that hangs together with a cell out of `rest` and hands it over row by row.
template <class Take> void Flood(ChunkMask& rest, int row, int x, Take&& take)
{
    struct Reached {
        int row;
        uint16_t cells;
    };
    std::array<Reached, Rows * Size / 2> open; // each holds a stretch of its own, and a row has no more than 8
    int count = 0;
    const auto reach = [&](int at, unsigned seed) {
        if (!(seed &= rest[at]))
            return;
        const uint16_t cells = Stretches(rest[at], seed);
        rest[at] &= ~cells;
        open[count++] = {at, cells};
        take(at, cells);
    };
    reach(row, 1u << x);
    while (count > 0) {
        const auto [at, cells] = open[--count];
        if ((at & 15) > 0)
            reach(at - 1, cells);
        if ((at & 15) < 15)
            reach(at + 1, cells);
        if (at >= Size)
            reach(at - Size, cells);
        if (at < Rows - Size)
            reach(at + Size, cells);
    }
}

bool Meet(const std::array<uint16_t, 16>& a, const std::array<uint16_t, 16>& b)
{
    unsigned both = 0;
    for (int i = 0; i < Size; ++i)
        both |= a[i] & b[i];
    return both;
}

/// What holds a slice along the rule's axis.
int EndsOf(const VoxelConnectivity::Rule& rule, int slice)
{
    switch (rule.mode) {
    case Connectivity::Ground: return slice == 0;
    case Connectivity::Hung: return slice > rule.high - rule.stub;
    case Connectivity::Span: return (slice == rule.low) | (slice == rule.high) << 1;
    default: return 0;
    }
}

/// The first of the largest ones.
template <class Pieces> auto LargestOf(Pieces& pieces)
{
    return std::max_element(pieces.begin(), pieces.end(), [](auto& a, auto& b) { return a.size < b.size; });
}

/// Marks the cells of a chunk whose slice along an axis is chosen.
template <class Chosen> void MarkSlices(ChunkMask& mask, Int3 min, int axis, Chosen&& chosen)
{
    for (int i = 0; i < Size; ++i) {
        if (!chosen(min[axis] + i))
            continue;
        for (int other = 0; other < Size; ++other) {
            if (axis == 2)
                mask[i << 4 | other] = 0xFFFF;
            else if (axis == 1)
                mask[other << 4 | i] = 0xFFFF;
        }
        if (axis == 0)
            for (uint16_t& row : mask)
                row |= static_cast<uint16_t>(1 << i);
    }
}

/// One bit for each cell of a chunk that holds a material. Beyond the grid there is air.
ChunkMask Select(std::span<const uint8_t> cells, Int3 dims, Int3 min, VoxelType type)
{
    std::array<uint8_t, Size> wanted, cut{};
    wanted.fill(static_cast<uint8_t>(type));
    ChunkMask mask;
    mask.fill(type == VoxelType::Air ? 0xFFFF : 0);
    const Int3 size = glm::min(dims - min, Int3{Size});
    for (int z = 0; z < size.z; ++z)
        for (int y = 0; y < size.y; ++y) {
            const uint8_t* row =
                &cells[min.x + static_cast<size_t>(dims.x) * (min.y + y + static_cast<size_t>(dims.y) * (min.z + z))];
            if (size.x < Size) // the array may end here
                row = static_cast<uint8_t*>(std::memcpy(cut.data(), row, size.x));
            mask[z << 4 | y] = BitRows::Equal(row, wanted.data());
        }
    return mask;
}

} // namespace

VoxelConnectivity::VoxelConnectivity(Int3 size) : dims(size), chunks((size + 15) / 16) {}

std::vector<int> VoxelConnectivity::SliceCounts(std::span<const uint8_t> cells, Int3 dims, int axis)
{
    std::vector<int> counts(dims[axis]);
    const uint8_t* row = cells.data();
    for (int z = 0; z < dims.z; ++z)
        for (int y = 0; y < dims.y; ++y, row += dims.x) {
            if (axis > 0)
                counts[axis == 1 ? y : z] += dims.x - static_cast<int>(std::count(row, row + dims.x, 0));
            for (int x = 0; x < dims.x && axis == 0; ++x)
                counts[x] += row[x] != 0;
        }
    return counts;
}

VoxelConnectivity::Answer VoxelConnectivity::Find(std::span<const uint8_t> cells, std::span<const int> changed, const Rule& rule)
{
    Look(cells, changed, rule);
    if (rule.mode == Connectivity::Span)
        return FindInSpan(cells, rule);

    Answer answer;
    if (rule.mode == Connectivity::Core)
        answer.coreBroken = std::accumulate(coreCells.begin(), coreCells.end(), 0) <= std::max(rule.coreBreakAt, 0);
    std::vector<Piece> pieces = Pieces();
    if (rule.mode == Connectivity::Free) {
        if (const auto largest = LargestOf(pieces); largest != pieces.end())
            pieces.erase(largest);
    } else if (!answer.coreBroken) {
        std::erase_if(pieces, [](const Piece& piece) { return piece.ends != 0; });
    }
    for (const Piece& piece : pieces)
        answer.loose.push_back(CellsOf(piece, cells));
    return answer;
}

VoxelConnectivity::Answer VoxelConnectivity::FindInSpan(std::span<const uint8_t> cells, const Rule& rule)
{
    Answer answer;
    const std::vector<int> counts = SliceCounts(cells, dims, rule.axis);
    const auto isStub = [&](int slice) { return slice < rule.low + rule.stub || slice > rule.high - rule.stub; };
    const auto isThin = [&](int slice) { return !isStub(slice) && counts[slice] <= rule.snap; };
    const std::vector<Piece> pieces = Pieces();
    bool whole = std::any_of(pieces.begin(), pieces.end(), [](const Piece& piece) { return piece.ends == 3; });
    for (int slice = 0; slice < dims[rule.axis]; ++slice)
        whole &= !isThin(slice);

    if (whole) {
        for (const Piece& piece : pieces)
            if (!piece.ends)
                answer.loose.push_back(CellsOf(piece, cells));
        return answer;
    }

    // It broke: the stubs stay where they are, whatever they hang on to, and all between them comes down.
    CellSet gaveWay;
    for (int chunk = 0; chunk < static_cast<int>(clumps.size()); ++chunk) {
        CellSet::Part part{ChunkMin(chunk), {}};
        MarkSlices(part.cells, part.min, rule.axis, [&](int slice) { return slice < dims[rule.axis] && isThin(slice); });
        const ChunkMask solid = SolidCells(part.min, cells);
        int count = 0;
        for (int row = 0; row < Rows; ++row)
            count += std::popcount(part.cells[row] &= solid[row]);
        gaveWay.count += count;
        if (count > 0)
            gaveWay.parts.push_back(part);
    }
    if (gaveWay.count > 0)
        answer.loose.push_back(std::move(gaveWay));
    VoxelConnectivity middle(dims);
    middle.held.axis = rule.axis;
    for (int slice = 0; slice < dims[rule.axis]; ++slice)
        middle.leftOut.push_back(isStub(slice) || isThin(slice));
    middle.Look(cells, {}, {Connectivity::Free});
    for (const Piece& piece : middle.Pieces())
        answer.loose.push_back(middle.CellsOf(piece, cells));
    return answer;
}

CellSet VoxelConnectivity::Largest(std::span<const uint8_t> cells, std::span<const int> changed)
{
    Look(cells, changed, {Connectivity::Free});
    const std::vector<Piece> pieces = Pieces();
    return pieces.empty() ? CellSet{} : CellsOf(*LargestOf(pieces), cells);
}

void VoxelConnectivity::Look(std::span<const uint8_t> cells, std::span<const int> changed, const Rule& rule)
{
    const bool sameHold = rule.mode == Connectivity::Free ||
                          (rule.mode == held.mode && rule.extraCore == held.extraCore && rule.axis == held.axis &&
                           rule.low == held.low && rule.high == held.high && rule.stub == held.stub);
    if (!sameHold)
        held = rule;
    if (!sameHold || clumps.empty()) {
        clumps.resize(static_cast<size_t>(chunks.x) * chunks.y * chunks.z);
        coreCells.resize(clumps.size());
        Jobs::For(static_cast<int>(clumps.size()), ChunksAJob, [&](int chunk) { LookAt(chunk, cells); });
    } else {
        Jobs::For(static_cast<int>(changed.size()), ChunksAJob, [&](int i) { LookAt(changed[i], cells); });
    }
    Link();
}

void VoxelConnectivity::LookAt(int chunk, std::span<const uint8_t> cells)
{
    const Int3 min = ChunkMin(chunk);
    ChunkMask rest = SolidCells(min, cells);
    ChunkMask ends[2]{};
    coreCells[chunk] = 0;
    if (held.mode == Connectivity::Core) {
        ends[0] = Select(cells, dims, min, VoxelType::RobotCore);
        const ChunkMask other = Select(cells, dims, min, held.extraCore);
        for (int row = 0; row < Rows; ++row)
            coreCells[chunk] += std::popcount(ends[0][row] |= other[row]);
    } else {
        const int axis = held.mode == Connectivity::Ground ? 1 : held.axis;
        for (int end = 0; end < 2; ++end)
            MarkSlices(ends[end], min, axis, [&](int slice) { return EndsOf(held, slice) >> end & 1; });
    }

    std::vector<Clump>& found = clumps[chunk];
    found.clear();
    for (int start = 0; start < Rows; ++start)
        while (rest[start]) {
            Clump& clump = found.emplace_back();
            const int x = std::countr_zero(rest[start]);
            clump.first = Index(min, start, x);
            Flood(rest, start, x, [&](int row, uint16_t bits) {
                const int y = row & 15, z = row >> 4;
                clump.size += std::popcount(bits);
                clump.ends |= ((bits & ends[0][row]) != 0) | ((bits & ends[1][row]) != 0) << 1;
                clump.faces[XLow][z] |= static_cast<uint16_t>((bits & 1) << y);
                clump.faces[XHigh][z] |= static_cast<uint16_t>((bits >> 15) << y);
                if (y == 0)
                    clump.faces[YLow][z] |= bits;
                if (y == 15)
                    clump.faces[YHigh][z] |= bits;
                if (z == 0)
                    clump.faces[ZLow][y] |= bits;
                if (z == 15)
                    clump.faces[ZHigh][y] |= bits;
            });
        }
}

ChunkMask VoxelConnectivity::SolidCells(Int3 min, std::span<const uint8_t> cells) const
{
    ChunkMask mask = Select(cells, dims, min, VoxelType::Air);
    if (!leftOut.empty())
        MarkSlices(mask, min, held.axis, [&](int slice) { return slice < dims[held.axis] && leftOut[slice]; });
    for (uint16_t& row : mask)
        row = ~row;
    return mask;
}

void VoxelConnectivity::Link()
{
    all.clear();
    firstOf.clear();
    for (const std::vector<Clump>& chunk : clumps) {
        firstOf.push_back(static_cast<int>(all.size()));
        for (const Clump& clump : chunk)
            all.push_back(&clump);
    }
    leader.resize(all.size());
    std::iota(leader.begin(), leader.end(), 0);
    next = leader;
    int chunk = 0;
    for (int z = 0; z < chunks.z; ++z)
        for (int y = 0; y < chunks.y; ++y)
            for (int x = 0; x < chunks.x; ++x, ++chunk) {
                if (x + 1 < chunks.x)
                    LinkChunks(chunk, chunk + 1, XHigh);
                if (y + 1 < chunks.y)
                    LinkChunks(chunk, chunk + chunks.x, YHigh);
                if (z + 1 < chunks.z)
                    LinkChunks(chunk, chunk + chunks.x * chunks.y, ZHigh);
            }
}

void VoxelConnectivity::LinkChunks(int low, int high, Side side)
{
    for (size_t i = 0; i < clumps[low].size(); ++i)
        for (size_t j = 0; j < clumps[high].size(); ++j) {
            if (!Meet(clumps[low][i].faces[side], clumps[high][j].faces[side - 1]))
                continue;
            const int a = Leader(firstOf[low] + static_cast<int>(i)), b = Leader(firstOf[high] + static_cast<int>(j));
            if (a == b)
                continue;
            leader[std::max(a, b)] = std::min(a, b);
            std::swap(next[a], next[b]); // two rings become one
        }
}

int VoxelConnectivity::Leader(int clump)
{
    while (leader[clump] != clump)
        clump = leader[clump] = leader[leader[clump]];
    return clump;
}

std::vector<VoxelConnectivity::Piece> VoxelConnectivity::Pieces()
{
    std::vector<Piece> pieces;
    std::vector<int> number(all.size());
    for (int clump = 0; clump < static_cast<int>(all.size()); ++clump) {
        const int first = Leader(clump); // never behind `clump`
        if (first == clump) {
            number[clump] = static_cast<int>(pieces.size());
            pieces.push_back({clump});
        }
        Piece& piece = pieces[number[first]];
        piece.first = std::min(piece.first, all[clump]->first);
        piece.size += all[clump]->size;
        piece.ends |= all[clump]->ends;
    }
    std::sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) { return a.first < b.first; });
    return pieces;
}

CellSet VoxelConnectivity::CellsOf(const Piece& piece, std::span<const uint8_t> cells) const
{
    std::vector<int> members;
    int clump = piece.clump;
    do
        members.push_back(clump);
    while ((clump = next[clump]) != piece.clump);

    CellSet found;
    found.count = piece.size;
    found.parts.resize(members.size());
    Jobs::For(static_cast<int>(members.size()), ChunksAJob, [&](int i) {
        const Int3 first = Cell(all[members[i]]->first), min = first & ~15, at = first & 15;
        found.parts[i] = {min, {}};
        ChunkMask rest = SolidCells(min, cells);
        Flood(rest, at.z << 4 | at.y, at.x, [&](int row, uint16_t bits) { found.parts[i].cells[row] |= bits; });
    });
    return found;
}

} // namespace Korvane::Voxels
