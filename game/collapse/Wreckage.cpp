/*
 * Shared tools for taking voxel structures apart. On plain cell lists they find solid cells, split
 * them into jagged pieces and trace torn edges; on live worlds they copy cells into a new world,
 * loosen it as a physics body and raise dust. A copied world starts at the least corner of its
 * cells, so lists made for the source must be shifted by that corner, which is what `Left` does.
 */
#include "game/collapse/Wreckage.h"

#include "engine/core/Noise.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/LooseBody.h"
#include "game/fx/FxSystem.h"
#include "game/voxels/FindCells.h"
#include "game/voxels/FragmentGlowFade.h"
#include "game/voxels/FragmentKillZone.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::VoxelWorld;

namespace {

// Both ends are included: cells 3 to 7 give a size of 5. It needs at least one cell, since an
// empty list leaves the limits inverted.
struct CellRange {
    Int3 min{INT_MAX}, max{INT_MIN};
    explicit CellRange(const Wreckage::Cells& cells)
    {
        for (const Int3 cell : cells) {
            min = glm::min(min, cell);
            max = glm::max(max, cell);
        }
    }
    Int3 Size() const { return max - min + 1; }
};

/// How far the seams stray at each cell: one offset for a block of 3³ cells, worked out when it is first asked for.
class Jitter {
public:
    // Covers the blocks that the range touches: cells 4 to 10 lie in blocks 1 to 3. `At` does not
    // check its cell, so it must come from the same range. NAN marks an offset not yet worked out.
    Jitter(const CellRange& range, float strength)
        : first(range.min / Block), size(range.max / Block - first + 1), jagged(strength),
          offsets(static_cast<size_t>(size.x) * size.y * size.z, Vec3{NAN})
    {
    }
    // Cells 6, 7 and 8 all give 7.
    static Int3 MiddleOfBlock(Int3 cell) { return cell / Block * Block + Block / 2; }
    Vec3 At(Int3 cell)
    {
        const Int3 block = cell / Block, in = block - first;
        Vec3& offset = offsets[in.x + static_cast<size_t>(size.x) * (in.y + static_cast<size_t>(size.y) * in.z)];
        if (std::isnan(offset.x)) {
            // Sampled by the block's own coordinates and not by its place in the range, so a block
            // strays alike whichever list it is part of. The shifted samples keep the three axes
            // from straying in step.
            const Vec3 p = Vec3(block) * 0.51f;
            offset = Vec3{Noise::Simplex(p), Noise::Simplex(p + 31.0f), Noise::Simplex(p + 77.0f)} * jagged;
        }
        return offset;
    }

private:
    static constexpr int Block = 3;
    Int3 first, size;
    float jagged;
    std::vector<Vec3> offsets;
};

} // namespace

uint32_t Wreckage::Hash(Int3 cell)
{
    // Unsigned, so that overflow wraps in a defined way.
    const glm::uvec3 c(cell);
    return 1283419601u * c.x + 1210229737u * c.y + 2864955997u * c.z + 3525118277u;
}

Wreckage::Cells Wreckage::Solid(const VoxelWorld& world)
{
    static const auto All = Voxels::MaterialSet::Where([](Voxels::VoxelType type) { return type != Voxels::VoxelType::Air; });
    return Voxels::FindCells(world.VoxelReader(), {Int3{0}, world.Dims - 1}, All);
}

Wreckage::Cells Wreckage::Solid(std::span<const uint8_t> cells, Int3 dims)
{
    Cells found;
    found.reserve(cells.size() - std::ranges::count(cells, 0));
    // Cells are stored with x running fastest, then y, then z. The loops must keep that order, as
    // the pointer just walks along.
    const uint8_t* type = cells.data();
    for (int z = 0; z < dims.z; ++z)
        for (int y = 0; y < dims.y; ++y)
            for (int x = 0; x < dims.x; ++x)
                if (*type++)
                    found.push_back({x, y, z});
    return found;
}

Int3 Wreckage::Corner(const Cells& cells) { return CellRange(cells).min; }

VoxelWorld& Wreckage::Copy(const VoxelWorld& source, const Cells& cells, const std::string& name, SceneObject* parent,
                           bool rebuildNow, bool passable, bool markDirty)
{
    // The new world spans the box around the cells, so the list must not be empty. Just the listed
    // cells are written; others of the source inside that box are left out.
    const CellRange range(cells);
    VoxelWorld& piece = source.NewPiece(name, parent, range.min, range.max, Voxels::Connectivity::None);
    piece.ExcludeFromLightBake = true;
    piece.SetPassable(passable);
    if (source.HasRoomGrade())
        piece.SetRoomGrade(source.RoomShade, source.RoomGlow);

    const std::span<uint8_t> into = piece.VoxelData();
    const auto& from = source.VoxelReader();
    for (const Int3 cell : cells)
        into[piece.Index(cell - range.min)] = from(cell);
    // Without `markDirty`, `rebuildNow` has no effect.
    if (markDirty) {
        piece.MarkAllDirty();
        if (rebuildNow)
            piece.RebuildDirtyNow();
    }
    return piece;
}

// The cells that still exist, in the world's own grid: with origin {10, 5, 8}, cell {12, 5, 9}
// becomes {2, 0, 1}.
Wreckage::Cells Wreckage::Left(const VoxelWorld& world, const Cells& cells, Int3 origin)
{
    Cells left;
    left.reserve(cells.size());
    for (const Int3 cell : cells)
        if (world.Get(cell - origin) != Voxels::VoxelType::Air)
            left.push_back(cell - origin);
    return left;
}

std::vector<Wreckage::Cells> Wreckage::Split(const Cells& cells, int count, float jagged, int cubes, Random& random,
                                             const std::function<void(Int3)>& spray, bool inBlocks)
{
    // The result has `count` entries even if some stay empty, for instance when two seeds fall on
    // the same cell and the first one wins.
    std::vector<Cells> pieces(count);
    if (cells.empty())
        return pieces;
    std::vector<Vec3> seeds;
    for (int i = 0; i < count; ++i)
        seeds.emplace_back(cells[random.Range(0, static_cast<int>(cells.size()))]);

    constexpr uint32_t ThinOut = 11; // one cell in so many is lost
    // 90 cubes from 3000 cells make a chance of 3 %. Small lists are capped at 12 %, so they may
    // spray fewer cubes than asked for.
    const float sprayed = std::min(static_cast<float>(cubes) / static_cast<float>(cells.size()), 0.12f);
    Jitter jitter(CellRange(cells), jagged);
    int flying = 0;
    for (const Int3 cell : cells) {
        if (spray && flying < cubes && random.Value() < sprayed) {
            ++flying;
            spray(cell);
            continue;
        }
        // Each cell joins the seed nearest to its shifted place, which makes the borders ragged.
        // In blocks, all cells of a block share one place and so end up in the same piece.
        const Vec3 at = Vec3(inBlocks ? Jitter::MiddleOfBlock(cell) : cell) + jitter.At(cell);
        const auto nearest = std::ranges::min_element(seeds, {}, [&](Vec3 seed) { return glm::dot(seed - at, seed - at); });
        Cells& piece = pieces[nearest - seeds.begin()];
        // The first cell of a piece is kept whatever its hash, so thinning out cannot empty a
        // piece. Blocks are not thinned at all.
        if (piece.empty() || inBlocks || Hash(cell) % ThinOut != 0)
            piece.push_back(cell);
    }
    return pieces;
}

std::vector<Wreckage::Cells> Wreckage::TornEdges(std::span<const int8_t> partOf, Int3 dims, int parts)
{
    std::vector<Cells> edges(parts);
    // Distance in the flat array to the next cell along x, y and z.
    const Int3 steps{1, dims.x, dims.x * dims.y};
    size_t i = 0;
    for (int z = 0; z < dims.z; ++z)
        for (int y = 0; y < dims.y; ++y)
            for (int x = 0; x < dims.x; ++x, ++i) {
                const int own = partOf[i];
                if (own < 0)
                    continue;
                bool torn = false, open = false;
                for (int axis = 0; axis < 3; ++axis)
                    for (const int way : {-1, 1}) {
                        const int next = Int3{x, y, z}[axis] + way;
                        // The limits are checked first, so nothing outside the array is read;
                        // beyond the grid counts as open.
                        const int other = next < 0 || next >= dims[axis] ? -1 : partOf[i + way * steps[axis]];
                        open |= other < 0;
                        torn |= other >= 0 && other != own;
                    }
                // Needs both a neighbour of another part and an open side, so cells buried within
                // the seam are left out.
                if (torn && open)
                    edges[own].push_back({x, y, z});
            }
    return edges;
}

LooseBody& Wreckage::Loosen(VoxelWorld& piece, int voxels, float peakHeat, float hotSeconds)
{
    SceneObject& object = piece.Object();
    auto& body = object.Add<LooseBody>();
    // 100 voxels weigh 6; the floor of 0.5 applies to 8 or fewer.
    body.mass = std::max(0.06f * static_cast<float>(voxels), 0.5f);
    body.damping = 0.1f;
    body.spinDamping = 0.4f;
    object.Add<Voxels::FragmentKillZone>();
    auto& fade = object.Add<Voxels::FragmentGlowFade>();
    fade.peakHeat = peakHeat;
    fade.hotSeconds = hotSeconds;
    fade.Step(0);        // it glows in its first picture already
    body.CentreOfMass(); // weighed here, where the collapse's budget counts it, not in the next physics step
    return body;
}

void Wreckage::HideCarried(const VoxelWorld& fallen)
{
    for (const Ref<SceneObject>& carried : fallen.Carries)
        if (carried)
            carried->SetActive(false);
}

void Wreckage::Dust(Vec3 at, int puffs, float size)
{
    constexpr Color Grey{0.32f, 0.29f, 0.26f, 0.55f};
    Random& dice = EffectRandom();
    for (int i = 0; i < puffs; ++i) {
        Vec3 way = dice.InUnitSphere();
        way.y = 0.4f * std::abs(way.y); // it rolls outward
        const float seconds = dice.Range(1.6f, 3.0f), wide = dice.Range(0.8f, 1.6f) * size;
        FX::FxSystem::Smoke(at + way * size, way * dice.Range(1.5f, 5.0f), {.size = wide, .seconds = seconds, .color = Grey});
    }
}

float Wreckage::DustBelow(const Bounds& fallen)
{
    Random& dice = EffectRandom();
    const Vec3 size = fallen.Size();
    // Grows with the cube root of the volume: a box 3 m on each side gives 1.6, and from 5 m on it
    // stays at 2.2.
    const float cloud = glm::clamp(std::cbrt(size.x * size.y * size.z) * 0.3f + 0.7f, 1.0f, 2.2f);
    const int clouds = std::clamp(Round(glm::length(fallen.HalfSize())), 2, 8);
    for (int i = 0; i < clouds; ++i) {
        const float x = dice.Range(fallen.min.x, fallen.max.x), z = dice.Range(fallen.min.z, fallen.max.z);
        Dust({x, fallen.min.y + 0.5f, z}, 3, cloud);
    }
    return cloud;
}

} // namespace Korvane::Gameplay
