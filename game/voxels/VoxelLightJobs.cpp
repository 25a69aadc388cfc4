/*
 * Computes the light of a coarse grid in five kinds of jobs, each handling one z slice per call.
 * Within a box the counts and seeds are cleared, worlds stamp their samples into them, the sums
 * become opaque flags and starting light, light spreads one cell per propagation step, and the
 * result is smoothed and packed for drawing. All of them share the arrays of one `LightGrid`, so
 * each stage has to finish before the next starts. Stamps of different worlds add to the same
 * cells and must not overlap in time either.
 */
#include "game/voxels/VoxelLightJobs.h"

#include <algorithm>

namespace Korvane::Voxels {
namespace {

// `Edges` refers to these by index: 0 and 1 are the two x directions, 2 and 3 those of y, 4 and 5
// those of z. Edge {0, 2} thus leads to the neighbour at (1, 1, 0).
constexpr Int3 Faces[6] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};

/// The twelve neighbours across an edge, each with the two faces between which the light has to pass.
struct Edge {
    int faceA, faceB;
};
constexpr Edge Edges[12] = {{0, 2}, {0, 3}, {1, 2}, {1, 3}, {0, 4}, {0, 5}, {1, 4}, {1, 5}, {2, 4}, {2, 5}, {3, 4}, {3, 5}};

// `slice` counts from the box's lowest z, not from the grid's. x runs fastest, as in
// `LightGrid::Idx`, so cells are visited in memory order.
template <class F> void EachCell(const LightBox& box, int slice, F&& visit)
{
    const int z = box.min.z + slice;
    for (int y = box.min.y; y < box.min.y + box.size.y; ++y)
        for (int x = box.min.x; x < box.min.x + box.size.x; ++x)
            visit(Int3{x, y, z});
}

/// The grid spreads light far and evenly; the eye wants it strong beside the lamp and dark in the next corner.
uint32_t Shown(Vec3 light)
{
    constexpr float Strongest = 4;
    const float most = std::max({light.x, light.y, light.z});
    // One factor for all three channels keeps the hue. Light of 1 becomes 0.75 / 1.7 / 4 = 0.11,
    // its root 0.33 and the byte 85; from a brightest channel of about 6 on, the byte stays at
    // 255. Black gives 0 / 0.7, so nothing divides by zero.
    const Vec3 root = glm::sqrt(glm::min(light * (0.75f * most / (most + 0.7f) / Strongest), Vec3{1}));
    const glm::uvec3 bytes(root * 255.0f + 0.5f);
    return bytes.x | bytes.y << 8 | bytes.z << 16;
}

// The sum is made as an int and stops at 65535; wrapping round would turn a crowded cell into a
// nearly empty one.
uint16_t AddUpTo65535(uint16_t a, int b) { return static_cast<uint16_t>(std::min(a + b, 65535)); }

} // namespace

void LightGrid::Resize(Int3 to)
{
    dims = to;
    const size_t cells = static_cast<size_t>(dims.x) * dims.y * dims.z;
    solidCounts.assign(cells, 0);
    sampleCounts.assign(cells, 0);
    seedLight.assign(cells, Zero);
    opaque.assign(cells, 0);
    lightA.assign(cells, Zero);
    lightB.assign(cells, Zero);
    shown.assign(cells, 0);
    texels.assign(cells, {});
}

void ClearLightBoxJob::Execute(int bz) const
{
    EachCell(box, bz, [&](Int3 c) {
        const int i = grid.Idx(c);
        // Only what the stamps add to is reset. `FinalizeLightSeedsJob` overwrites `opaque` and
        // `lightA` in the box, and cells outside it keep their light, which propagation reads
        // across the border.
        grid.solidCounts[i] = grid.sampleCounts[i] = 0;
        grid.seedLight[i] = Zero;
    });
}

void StampWorldLightJob::AccumulateNeighborEmit(Int3 cell, Emission& emission) const
{
    const Int3 dims = voxels.Dims();
    // `cell` may lie one step outside the world, so each neighbour is checked against its bounds.
    // An emitter counts once for each sample that touches it; `Execute` divides by the hits later.
    for (const Int3 step : Faces) {
        const Int3 next = cell + step;
        if (glm::any(glm::lessThan(next, Int3{0})) || glm::any(glm::greaterThanEqual(next, dims)))
            continue;
        const Vec4 light = giPalette[voxels(next)];
        if (light.w > 0) {
            emission.sum += Vec3(light) * emissionScale;
            ++emission.hits;
        }
    }
}

void StampWorldLightJob::Sample(Vec3 place, Samples& taken) const
{
    const Int3 dims = voxels.Dims();
    const Vec3 exact = axisAligned ? (place - worldOrigin) * invVoxelSize : Vec3(worldToVoxel * Vec4(place, 1));
    // Rounds down rather than towards zero: -0.5 must become cell -1, outside the world, and not
    // cell 0.
    const Int3 cell(glm::floor(exact));
    if (glm::all(glm::greaterThanEqual(cell, Int3{0})) && glm::all(glm::lessThan(cell, dims))) {
        ++taken.count;
        if (voxels(cell) != 0)
            ++taken.solid;
        else
            AccumulateNeighborEmit(cell, taken.emission);
    } else if (!outsideSolid && glm::all(glm::greaterThanEqual(cell, Int3{-1})) && glm::all(glm::lessThanEqual(cell, dims))) {
        // Neither count changes here, so this shell of one cell around the world brings light
        // without making grid cells more open or more solid.
        AccumulateNeighborEmit(cell, taken.emission); // light leaks out of the world's surface
    }
}

void StampWorldLightJob::Execute(int wz) const
{
    const float step = grid.cellSize / static_cast<float>(subSteps);
    EachCell(range, wz, [&](Int3 c) {
        Samples taken;
        const Vec3 corner = grid.origin + grid.cellSize * Vec3(c);
        // Samples sit in the middle of their parts: with a cell of 1 m and two steps they lie at
        // 0.25 and 0.75 along each axis.
        for (int z = 0; z < subSteps; ++z)
            for (int y = 0; y < subSteps; ++y)
                for (int x = 0; x < subSteps; ++x)
                    Sample(corner + step * (Vec3(x, y, z) + 0.5f), taken);

        const int i = grid.Idx(c);
        grid.solidCounts[i] = AddUpTo65535(grid.solidCounts[i], taken.solid);
        grid.sampleCounts[i] = AddUpTo65535(grid.sampleCounts[i], taken.count);
        if (const auto& [light, emitters] = taken.emission; emitters > 0) {
            const float hits = static_cast<float>(emitters);
            // With two steps per axis, four hits give the full average, while a single one gives a
            // share of 0.5 and so 0.725 of it. Where worlds overlap, the brighter seed wins
            // instead of the sum.
            const float share = std::min(1.0f, std::sqrt(hits / static_cast<float>(subSteps * subSteps)));
            grid.seedLight[i] = glm::max(grid.seedLight[i], light / hits * (0.45f + 0.55f * share));
        }
    });
}

void FinalizeLightSeedsJob::Execute(int bz) const
{
    EachCell(box, bz, [&](Int3 c) {
        const int i = grid.Idx(c);
        // Half solid is already opaque: 4 of 8 samples close a cell, 3 leave it open. A cell that
        // no world sampled is open air.
        grid.opaque[i] = grid.sampleCounts[i] > 0 && 2 * grid.solidCounts[i] >= grid.sampleCounts[i];
        grid.lightA[i] = grid.opaque[i] ? Zero : grid.seedLight[i];
    });
}

void PropagateVoxelLightJob::Execute(int bz) const
{
    EachCell(box, bz, [&](Int3 c) {
        const int i = grid.Idx(c);
        if (grid.opaque[i]) {
            dst[i] = Zero;
            return;
        }
        const auto isOpen = [&](Int3 at) { return grid.Has(at) && !grid.opaque[grid.Idx(at)]; };
        bool open[6];
        // Starts from the seed, because `dst` is written anew in each step and an emitter's cell
        // must not fall below what it throws in.
        Vec3 most = grid.seedLight[i], sum{0};
        int count = 0;
        for (int face = 0; face < 6; ++face) {
            const Int3 next = c + Faces[face];
            open[face] = isOpen(next);
            if (!open[face])
                continue;
            const Vec3 light = src[grid.Idx(next)];
            most = glm::max(most, DecayFace * light);
            sum += light;
            ++count;
        }
        // An edge neighbour is farther away by the root of 2, and 0.755 is about 0.82 to that
        // power.
        for (const Edge edge : Edges) {
            const Int3 next = c + Faces[edge.faceA] + Faces[edge.faceB];
            if ((open[edge.faceA] || open[edge.faceB]) && isOpen(next)) // light doesn't squeeze between two solid faces
                most = glm::max(most, DecayDiag * src[grid.Idx(next)]);
        }
        const Vec3 around = count > 0 ? 0.72f / static_cast<float>(count) * sum : Zero;
        // In evenly lit air without a seed this gives 0.84 * 0.82 + 0.22 * 0.72, about 0.85 of the
        // neighbours' light, so light fades with each step. The outer maximum keeps a single
        // bright neighbour from being dimmed by dark ones.
        dst[i] = glm::max(most, 0.84f * most + 0.22f * around);
    });
}

void SmoothAndPackLightJob::Execute(int bz) const
{
    EachCell(box, bz, [&](Int3 c) {
        const int i = grid.Idx(c);
        Vec3 sum{0};
        float count = 0;
        for (const Int3 face : Faces) {
            const Int3 next = c + face;
            if (!grid.Has(next) || grid.opaque[grid.Idx(next)])
                continue;
            sum += light[grid.Idx(next)];
            ++count;
        }
        // An open cell weighs 2.5 against 1 for each open neighbour. An opaque one has no light of
        // its own and takes 0.55 of its open neighbours' average, or black if it has none.
        const Vec3 shown = !grid.opaque[i] ? (2.5f * light[i] + sum) / (2.5f + count) : count > 0 ? 0.55f / count * sum : Zero;
        grid.shown[i] = Shown(shown);
    });
    const int z = box.min.z + bz;
    const auto at = [&](int x, int y) {
        return grid.shown[grid.Idx(std::min(x, grid.dims.x - 1), std::min(y, grid.dims.y - 1), z)];
    };
    // Starts one cell before the box, since the texels there also hold values of the box's first
    // cells. All four values lie in this z slice, which the loop above has finished, so slices
    // need not wait for each other.
    for (int y = std::max(box.min.y - 1, 0); y < box.min.y + box.size.y; ++y)
        for (int x = std::max(box.min.x - 1, 0); x < box.min.x + box.size.x; ++x)
            grid.texels[grid.Idx(x, y, z)] = {at(x, y), at(x + 1, y), at(x, y + 1), at(x + 1, y + 1)};
}

} // namespace Korvane::Voxels
