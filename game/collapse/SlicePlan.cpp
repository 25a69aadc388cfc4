/*
 * Turns the copied cells of a broken slice into a plan of how it comes apart, using plain data
 * alone so that it can run on another thread. The solid cells are sorted into buckets along the
 * longest axis, the edges between the resulting segments are found, and each segment is then
 * broken into pieces, crumbs and loose cubes. The edges go by a segment's index, so they come
 * after buckets that are too small have been dropped.
 */
#include "game/collapse/SlicePlan.h"

namespace Korvane::Gameplay {
namespace {

using Wreckage::Cells;

constexpr int FewestToPart = 16;   ///< cells
constexpr float SegmentLength = 4; ///< metres, about
constexpr int CellsAPiece = 18, LooseCubes = 90;

/// The cells by segment. The end that lies farther from the hinge lets go first.
std::vector<Cells> Bucket(const SlicePlan::Slice& slice, const Cells& cells, int count)
{
    const int axis = slice.LongestAxis();
    int low = INT_MAX, high = INT_MIN;
    for (const Int3 cell : cells) {
        low = std::min(low, cell[axis]);
        high = std::max(high, cell[axis]);
    }
    const auto fromHinge = [&](int end) { return glm::distance(Vec3(static_cast<float>(end)) + 0.5f, slice.hinge); };
    const bool lowFirst = fromHinge(low) > fromHinge(high);
    std::vector<Cells> buckets(count);
    for (const Int3 cell : cells) {
        // With low 10, high 29 and four buckets, cell 24 falls into 14 * 4 / 20 = 2.
        const int slot = std::min((cell[axis] - low) * count / (high - low + 1), count - 1);
        buckets[lowFirst ? slot : count - 1 - slot].push_back(cell);
    }
    return buckets;
}

void Break(SlicePlan::Segment& segment, int segments)
{
    const int size = static_cast<int>(segment.cells.size());
    // Seeded from the counts, so the same slice breaks the same way each time.
    Random random(segments + size);
    // 60 cells give 3 pieces; small segments still get 2.
    const int count = std::clamp(Round(static_cast<float>(size) / CellsAPiece), 2, 6);
    segment.pieces = Wreckage::Split(segment.cells, count, 2.5f, LooseCubes / segments, random,
                                     [&](Int3 cell) { segment.loose.push_back(cell); });
    std::erase_if(segment.pieces, [](const Cells& piece) { return piece.empty(); });
    // Smallest first, as the front one becomes the crumbs. A lone piece is kept whole.
    std::ranges::stable_sort(segment.pieces, {}, &Cells::size);
    if (segment.pieces.size() < 2)
        return;
    const Cells smallest = std::move(segment.pieces.front());
    segment.pieces.erase(segment.pieces.begin());
    random.Seed(smallest.size());
    segment.crumbs = Wreckage::Split(smallest, 3, 2, 0, random);
}

} // namespace

SlicePlan SlicePlan::Make(const Slice& slice)
{
    const Cells all = Wreckage::Solid(slice.cells, slice.dims);
    const bool parts = slice.Length() >= ShortestToPart && all.size() >= FewestToPart;
    // A slice of 17 m gets 4 segments, one too short or too sparse gets 1.
    const int count = parts ? std::clamp(Round(slice.Length() / SegmentLength), 3, 6) : 1;
    SlicePlan plan;
    for (Cells& cells : Bucket(slice, all, count)) {
        if (cells.size() < 4)
            continue;
        Segment& segment = plan.segments.emplace_back();
        segment.cells = std::move(cells);
        if (parts) // else the slice itself falls, in its own grid
            segment.origin = Wreckage::Corner(segment.cells);
    }
    // Air and the cells of dropped buckets keep -1, which `TornEdges` takes for open space.
    std::vector<int8_t> partOf(slice.cells.size(), -1);
    for (size_t part = 0; part < plan.segments.size(); ++part)
        for (const Int3 c : plan.segments[part].cells)
            partOf[c.x + static_cast<size_t>(slice.dims.x) * (c.y + slice.dims.y * c.z)] = static_cast<int8_t>(part);
    std::vector<Cells> edges = Wreckage::TornEdges(partOf, slice.dims, static_cast<int>(plan.segments.size()));
    for (size_t part = 0; part < plan.segments.size(); ++part)
        plan.segments[part].edge = std::move(edges[part]);
    for (Segment& segment : plan.segments)
        Break(segment, static_cast<int>(plan.segments.size()));
    return plan;
}

} // namespace Korvane::Gameplay
