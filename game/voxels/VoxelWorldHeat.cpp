/*
 * Warms cells, cools them again and melts away those that get too hot. A cell's heat is one byte:
 * the level from 0 to 127 in the upper seven bits, the scorch mark in the lowest. Warm also marks
 * the chunk as hot, and Cool works through hot chunks until they have gone cold. MeltSphere adds
 * heat around a point and takes out the cells that reach the molten level.
 */
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/common/Sane.h"
#include "game/voxels/CellBox.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorldLoss.h"

namespace Korvane::Voxels {

namespace {

constexpr int Molten = 127;      ///< the heat level at which a cell is gone
constexpr int RelightMelted = 7; ///< the light is renewed when more cells than this have melted

/// Heat levels a second that a melting ball's centre gives to a material. Soft ones all melt alike.
float MeltRate(float hardness) { return hardness < 0.4f ? 2316.8958f : Molten / (hardness * 0.14f) + 49.038464f; }

} // namespace

// The count rises only when a chunk turns hot, not with each further cell. Update skips cooling
// while it is zero, so flag and count must change together.
void VoxelWorld::MarkHot(Int3 cell)
{
    Chunk& chunk = chunks[ChunkIndex(cell.x / ChunkSize, cell.y / ChunkSize, cell.z / ChunkSize)];
    hotChunks += !chunk.hot;
    chunk.hot = true;
}

// Stores the level with the scorch bit clear: 1.0 becomes 127 and is kept as 254. Unlike Warm, it
// doesn't call MarkHot.
void VoxelWorld::LeaveEmber(Int3 cell, float level)
{
    heat.Set(cell, static_cast<uint8_t>(Round(Clamp01(level) * Molten) << 1));
    FlagChunk(cell / ChunkSize, false);
}

/// Gives a cell its heat level. It is black from then on, unless it stays clean.
void VoxelWorld::Warm(Int3 cell, int level, bool clean)
{
    const int scorched = clean ? heat.Get(cell.x, cell.y, cell.z) & 1 : 1;
    heat.Set(cell, static_cast<uint8_t>(level << 1 | scorched));
    FlagChunk(cell / ChunkSize, false);
    MarkHot(cell);
}

void VoxelWorld::Glow(std::span<const Int3> cells, float share)
{
    // Stops at 126, one short of molten, so a glow alone never brings a cell to the melting level.
    // A cell that is hotter already keeps its heat.
    const int level = static_cast<int>(Clamp01(share) * (Molten - 1));
    for (const Int3 cell : cells)
        if (Get(cell) != VoxelType::Air)
            Warm(cell, std::max(heat.Get(cell.x, cell.y, cell.z) >> 1, level), true);
}

void VoxelWorld::Cool()
{
    heatTimer += Time::Delta();
    if (heatTimer < (dynamicBody ? DynamicHeatTickSeconds : HeatTickSeconds))
        return;
    // At least one level, because the timer starts over below: a step rounded to zero would lose
    // the time that has passed.
    const int levels = std::max(Round(heatTimer * 127 / VoxelPalette::CoolSeconds), 1);
    heatTimer = 0;
    for (Chunk& chunk : chunks) {
        if (!chunk.hot)
            continue;
        bool changed;
        chunk.hot = heat.CoolChunk(chunk.min, levels, changed);
        hotChunks -= !chunk.hot;
        chunk.dirty |= changed;
        anyDirty |= changed;
    }
}

// ---- Melting --------------------------------------------------------------------------------------------------------

int VoxelWorld::MeltSphere(Vec3 centre, float radius, float tickSeconds, const CarveRules& rules, Carved* carved)
{
    if (!IsInitialized() || retired || !IsSane(centre) || !IsSane(radius) || !IsSane(tickSeconds))
        return 0;
    // Shifted by half a cell, so that a cell's index can stand for its centre when distances are
    // measured.
    const Vec3 middle = Pose().PointToLocal(centre) / voxelSize - 0.5f;
    const float reach = radius / voxelSize, changedReach = radius + 2 * voxelSize;
    const CellBox box = CellBox::Around(middle - reach - 1.0f, middle + reach + 1.0f, Dims);
    if (box.IsEmpty())
        return 0;

    EnsureCanMutate();
    // One test for the whole ball spares the test of each cell when nothing protected is near.
    const bool nearProtected = HasProtectedOverlap(centre, changedReach);
    Loss loss{rules, carved};
    const auto isDone = [&](int x, int y, int z) { return NothingToCarve({x, y, z}); };
    box.Each(isDone, [&](Int3 cell) {
        const auto type = static_cast<VoxelType>(voxels.Get(cell.x, cell.y, cell.z));
        const float distance = glm::distance(Vec3(cell), middle);
        if (type == VoxelType::Air || !(distance <= reach) || Unbreakable(type, Index(cell)) ||
            (nearProtected && IsProtectedCell(cell)) || InSolidZone(cell, type) || (outsideSolid && IsOuterLayer(cell)))
            return;
        const float rate = MeltRate(std::min(VoxelPalette::Hardness[static_cast<size_t>(type)], rules.hardnessCap));
        // The edge gets 65% of the centre's heat. At hardness 0.5 the rate is about 1863 levels a
        // second: a tick of 0.02 s adds 38 at the centre and 25 at the edge, so a cold cell melts
        // in the fourth tick or the sixth if it doesn't cool in between.
        const float added = std::ceil((1 - 0.35f * distance / std::max(reach, 0.001f)) * rate * tickSeconds);
        const uint8_t old = heat.Get(cell.x, cell.y, cell.z);
        const int level = (old >> 1) + static_cast<int>(glm::clamp(added, 0.0f, static_cast<float>(Molten)));
        if (level < Molten)
            Warm(cell, level, dynamicBody || VoxelLightVolume::IsGiEmitter(type));
        else
            TakeOut(cell, type, loss);
    });
    if (loss.cells > 0)
        AfterLoss(loss, loss.cells > RelightMelted, centre, changedReach);
    return loss.cells;
}

} // namespace Korvane::Voxels
