#include "game/voxels/VoxelWorld.h"

#include <set>

namespace Korvane::Voxels {

namespace {

constexpr size_t SmallestTied = 7; ///< crumbs of fewer cells are left to fall
constexpr int LongestBridge = 3;   ///< the main body may lie this many cells away
constexpr float BridgeEvery = 5;   ///< metres along the structure

/// The solid cells that hang together through faces, part by part, each in the order in which it was reached.
std::vector<std::vector<Int3>> PartsOf(const VoxelWorld& world, std::vector<int>& partOf)
{
    std::vector<std::vector<Int3>> parts;
    partOf.assign(world.VoxelReader().Length(), 0);
    for (int64_t start = 0; start < static_cast<int64_t>(partOf.size()); ++start) {
        if (partOf[start] || world.Get(world.Coord(start)) == VoxelType::Air)
            continue;
        std::vector<Int3>& cells = parts.emplace_back();
        const int number = static_cast<int>(parts.size());
        cells.push_back(world.Coord(start));
        partOf[start] = number;
        for (size_t i = 0; i < cells.size(); ++i)
            for (const Int3 step : VoxelWorld::SixNeighborSteps) {
                const Int3 next = cells[i] + step;
                if (world.Get(next) == VoxelType::Air || partOf[world.Index(next)])
                    continue;
                partOf[world.Index(next)] = number;
                cells.push_back(next);
            }
    }
    return parts;
}

/// What may come down is searched, cut up and copied as one array.
VoxelStore Flat(const VoxelStore& paged)
{
    VoxelStore flat = VoxelStore::Flat(paged.Dims());
    paged.CopyTo(flat.FlatArray());
    return flat;
}

} // namespace

void VoxelWorld::AnchorBothEnds(int axis, int stub) { Anchor(Voxels::Connectivity::Span, axis, stub); }
void VoxelWorld::HangFromTop(int stub) { Anchor(Voxels::Connectivity::Hung, 1, stub); }

void VoxelWorld::Anchor(Voxels::Connectivity mode, int axis, int stub)
{
    if (!IsInitialized())
        return;
    if (IsPaged()) {
        EnsureCanMutate();
        voxels = Flat(voxels);
        heat = Flat(heat);
    }
    TieLooseParts(axis);
    std::vector<int> counts = VoxelConnectivity::SliceCounts(voxels.FlatArray(), Dims, axis);
    const auto solid = [](int count) { return count > 0; };
    const auto first = std::find_if(counts.begin(), counts.end(), solid);
    spanLow = first == counts.end() ? -1 : static_cast<int>(first - counts.begin());
    if (spanLow < 0)
        return;
    spanHigh = static_cast<int>(counts.rend() - std::find_if(counts.rbegin(), counts.rend(), solid)) - 1;
    spanStub = stub;
    SpanAxis = axis;
    connectivity = mode;
    std::erase(counts, 0);
    std::sort(counts.begin(), counts.end());
    spanSnap = counts[counts.size() / 2] / 4; // a quarter of the usual cross-section no longer carries
}

/// Parts that were built one or two cells beside the main body get bridges to it here and there, so that the first
/// shot doesn't bring them down.
void VoxelWorld::TieLooseParts(int axis)
{
    std::vector<int> partOf;
    const std::vector<std::vector<Int3>> parts = PartsOf(*this, partOf);
    if (parts.size() < 2)
        return;
    const auto largest = std::max_element(parts.begin(), parts.end(), [](auto& a, auto& b) { return a.size() < b.size(); });
    const int main = static_cast<int>(largest - parts.begin()) + 1;
    const int bucket = std::max(Round(BridgeEvery / voxelSize), 2), side = (axis + 1) % 3, other = (axis + 2) % 3;

    std::set<std::array<int, 4>> tied; // part, bucket along the axis, quarter of the cross-section
    for (int part = 1; part <= static_cast<int>(parts.size()); ++part) {
        if (part == main || parts[part - 1].size() < SmallestTied)
            continue;
        for (const Int3 cell : parts[part - 1]) {
            const std::array<int, 4> place{part, cell[axis] / bucket, 2 * cell[side] / Dims[side], 2 * cell[other] / Dims[other]};
            for (const Int3 step : SixNeighborSteps) {
                if (tied.contains(place))
                    break;
                int gap = 1;
                while (gap < LongestBridge && InBounds(cell + step * gap) && Get(cell + step * gap) == VoxelType::Air)
                    ++gap;
                const Int3 found = cell + step * gap;
                if (gap == 1 || Get(found) == VoxelType::Air || partOf[Index(found)] != main)
                    continue;
                for (int i = 1; i < gap; ++i)
                    SetRaw(cell + step * i, Get(cell));
                tied.insert(place);
            }
        }
    }
    if (tied.empty())
        return;
    MarkAllDirty();
    RebuildDirtyNow();
}

} // namespace Korvane::Voxels
