#include "engine/core/SceneObject.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Sane.h"
#include "game/voxels/CellBox.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorldLoss.h"

namespace Korvane::Voxels {

namespace {

constexpr float CoarseReach = 0.75f;   ///< the least that a hit takes out of coarse cells, in cells
constexpr float BossShell = 0.56f;     ///< share of a shot's reach in what protects a boss core
constexpr float ShockShare = 0.75f;    ///< share of a boss core's allowance that a shot takes when it misses the core
constexpr float RelightRadius = 0.95f; ///< holes from this size on change the light,
constexpr int RelightCells = 28;       ///< or from this many cells on

/// How far a carve reaches into each material, where it would reach `radius` into one of hardness 1. What stands around a
/// boss core muffles all but the rail.
std::array<float, 256> ReachByMaterial(const CarveRules& rules, float radius, float least, bool boss)
{
    using enum ShotKind;
    const ShotKind shot = rules.shot.Kind();
    std::array<float, 256> reach;
    for (int type = 0; type < 256; ++type) {
        const bool core = type == static_cast<int>(VoxelType::RobotCore), shell = boss && !core;
        const float own = VoxelPalette::Hardness[type];
        const float hardness = shell && shot != Rail ? own : std::min(own, rules.hardnessCap);
        const float muffled = shell && shot != None && shot != Rail ? BossShell : 1;
        reach[type] = std::max(radius / std::max(hardness, 0.1f) * muffled, least);
        if (core && shot == Rail)
            reach[type] = std::max(reach[type], radius * VoxelWorld::RailCoreReach);
    }
    return reach;
}

} // namespace

/// What a carve bores into one world: lengths in cells, the centres of cells at whole numbers.
class VoxelWorld::Hole {
public:
    Hole(Vec3 from, Vec3 to, const std::array<float, 256>& reachByMaterial, bool meetsProtected)
        : nearProtected(meetsProtected), reach(reachByMaterial), a(from), along(to - from)
    {
        const float squared = glm::dot(along, along);
        scale = squared > 1e-6f ? 1 / squared : 0;
    }
    float Distance(Vec3 cell) const { return std::sqrt(SquaredDistance(cell)); }
    float Reach(uint8_t type) const { return reach[type]; }
    /// Neither takes nor heats anything of a chunk's row, which is all of one material.
    bool MissesRow(Int3 cell, uint8_t type) const
    {
        constexpr float HalfRow = ChunkSize / 2;
        const float farthest = reach[type] + HeatBand + HalfRow;
        return SquaredDistance({(cell.x | 15) - HalfRow, cell.y, cell.z}) > farthest * farthest;
    }

    /// Takes every cell of a chunk that is all of one material.
    bool HoldsChunk(Int3 first, uint8_t type) const
    {
        constexpr float Half = ChunkSize / 2 - 0.5f;
        return Distance(Vec3(first) + Half) + Half * 1.7321f < reach[type];
    }

    const bool nearProtected; ///< a protected sphere reaches in

private:
    float SquaredDistance(Vec3 cell) const
    {
        Vec3 off = cell - a;
        off -= along * Clamp01(glm::dot(off, along) * scale);
        return glm::dot(off, off);
    }

    std::array<float, 256> reach;
    Vec3 a, along;
    float scale;
};

// ---- One world ------------------------------------------------------------------------------------------------------

bool VoxelWorld::SphereTouchesBounds(Vec3 centre, float radius) const
{
    const Vec3 local = Pose().PointToLocal(centre);
    const Vec3 off = local - glm::clamp(local, Vec3{0}, Vec3(Dims) * voxelSize);
    return glm::dot(off, off) <= radius * radius;
}

int VoxelWorld::CarveSphere(Vec3 centre, float radius, const CarveRules& rules, Carved* carved)
{
    return CarveCapsule(centre, centre, radius, rules, carved);
}

// These two are inlined: calls for each cell would take twice as long.

/// Whether that settles the rest of a chunk's row, so that nobody need look at its cells one by one.
[[gnu::always_inline]] inline bool VoxelWorld::CarveRow(Int3 from, const Hole& hole, Loss& loss)
{
    uint8_t type;
    if (NothingToCarve(from))
        return true;
    if (!voxels.IsUniformRow(from.x, from.y, from.z, type))
        return false;
    if (hole.MissesRow(from, type))
        return true;
    const Int3 chunk = from / ChunkSize * ChunkSize;
    const bool guarded = hole.nearProtected || HasSolidZones() || !sealedCells.empty() || IsBoss();
    if (guarded || loss.IsRecording() || !voxels.IsUniformAt(from.x, from.y, from.z, type) || !hole.HoldsChunk(chunk, type))
        return false;
    TakeOutChunk(chunk, static_cast<VoxelType>(type), loss); // huge blasts would take seconds cell by cell
    return true;
}

/// What the hole holds is gone, and what lies around it glows.
[[gnu::always_inline]] inline void VoxelWorld::CarveCell(Int3 cell, const Hole& hole, Loss& loss)
{
    const uint8_t byte = voxels.Get(cell.x, cell.y, cell.z);
    const auto type = static_cast<VoxelType>(byte);
    if (type == VoxelType::Air)
        return;
    const float beyond = hole.Distance(cell) - hole.Reach(byte);
    if (beyond > HeatBand || Unbreakable(type, Index(cell)) || (hole.nearProtected && IsProtectedCell(cell)))
        return;
    const bool inZone = HasSolidZones() && InSolidZone(cell, type);
    if (beyond > 0 || inZone) {
        const float nearness = 1 - std::max(beyond, 0.0f) / HeatBand;
        const int fresh = loss.rules.cold ? 0 : static_cast<int>((0.55f + 0.45f * nearness) * 127);
        Warm(cell, std::max(heat.Get(cell.x, cell.y, cell.z) >> 1, fresh),
             inZone || dynamicBody || VoxelLightVolume::IsGiEmitter(type));
        return;
    }
    if (outsideSolid && IsOuterLayer(cell))
        return;
    if (type == VoxelType::RobotCore && loss.coreBudget) {
        if (*loss.coreBudget <= 0)
            return;
        --*loss.coreBudget;
    }
    TakeOut(cell, type, loss);
}

int VoxelWorld::CarveCapsule(Vec3 a, Vec3 b, float radius, const CarveRules& rules, Carved* carved)
{
    if (!(radius > 0) || !IsSane(radius) || !IsSane(a) || !IsSane(b) || !IsInitialized() || retired)
        return 0;
    if (rules.spareEnemies && Object().Layer() == KorvaneLayers::Enemy)
        return 0;
    Carving(*this, {a, b, radius, rules});
    if (!IsInitialized())
        return 0; // a listener blew up this very world
    if (BreaksApart)
        RememberHit(a, b, radius);

    const Vec3 from = Pose().PointToLocal(a) / voxelSize - 0.5f, to = Pose().PointToLocal(b) / voxelSize - 0.5f;
    const float least = rules.coarseFloor && voxelSize >= CoarseVoxelSize ? CoarseReach : 0;
    const float cells = radius / voxelSize, bound = std::max(cells / VoxelPalette::MinHardness, least) + 2;
    const CellBox box = CellBox::Around(glm::min(from, to) - bound, glm::max(from, to) + bound, Dims);
    if (box.IsEmpty())
        return 0;

    EnsureCanMutate();
    const Vec3 middle = (a + b) * 0.5f;
    const float changedReach = glm::distance(a, b) * 0.5f + bound * voxelSize;
    const Hole hole(from, to, ReachByMaterial(rules, cells, least, IsBoss()), HasProtectedOverlap(middle, changedReach));
    Loss loss{rules, carved, CoreBudget(rules.shot)};
    const auto isDone = [&](int x, int y, int z) { return CarveRow({x, y, z}, hole, loss); };
    box.Each(isDone, [&](Int3 cell) { CarveCell(cell, hole, loss); });
    if (loss.cells == 0)
        return 0;

    if (IsBoss() && loss.coreBudget && *loss.coreBudget > 0) {
        const int shaken = ApplyBossCoreShock(from, std::max(Round(*loss.coreBudget * ShockShare), 1));
        *loss.coreBudget -= shaken;
        loss.cells += shaken;
    }
    AfterLoss(loss, radius >= RelightRadius || loss.cells >= RelightCells, middle, changedReach);
    return loss.cells;
}

/// Whether a whole page of a large terrain is air, or rock that nothing breaks.
bool VoxelWorld::NothingToCarve(Int3 cell) const
{
    uint8_t value;
    return voxels.IsPaged() && voxels.IsUniformAt(cell.x, cell.y, cell.z, value) &&
           (value == static_cast<uint8_t>(VoxelType::Air) || value == static_cast<uint8_t>(VoxelType::Bedrock));
}

void VoxelWorld::RememberHit(Vec3 a, Vec3 b, float radius)
{
    lastHitA = Pose().PointToLocal(a);
    lastHitB = Pose().PointToLocal(b);
    lastHitRadius = radius;
}

void VoxelWorld::TakeOut(Int3 cell, VoxelType type, Loss& loss)
{
    if (loss.IsRecording())
        loss.carved->cells.push_back({VoxelCenterWorld(cell), type, voxelSize, ShadeAt(cell, type)});
    if (type == VoxelType::RobotCore)
        currentCoreCount = std::max(currentCoreCount - 1, 0);
    if (type == VoxelType::Conduit)
        loss.cable.Cut(VoxelCenterWorld(cell));
    loss.lampGone |= VoxelLightVolume::IsGiEmitter(type);
    ++loss.cells;
    ClearCell(cell);
}

/// All of it, which is of one material and nothing guards.
void VoxelWorld::TakeOutChunk(Int3 first, VoxelType type, Loss& loss)
{
    const int crust = outsideSolid ? 1 : 0; // the outermost cells stay
    const Int3 from = glm::max(first, Int3{crust}), end = glm::min(first + ChunkSize, Dims - crust), size = end - from;
    if (type == VoxelType::Conduit)
        loss.cable.Cut(VoxelCenterWorld(first));
    loss.lampGone |= VoxelLightVolume::IsGiEmitter(type);
    loss.cells += size.x * size.y * size.z;
    voxels.FillInPage(from, end, 0);
    heat.FillInPage(from, end, 0);
    MarkDirty(first, true); // with its neighbours on all sides
    MarkDirty(first + (ChunkSize - 1), true);
}

void VoxelWorld::ClearCell(Int3 cell)
{
    voxels.Set(cell, 0);
    heat.Set(cell, 0);
    MarkDirty(cell, true);
}

/// What every hole entails: new light, sparks from cut cables, pieces that nothing holds any more.
void VoxelWorld::AfterLoss(const Loss& loss, bool large, Vec3 centre, float reach)
{
    SolidCount -= loss.cells;
    if (!dynamicBody) {
        if ((large || loss.lampGone) && !ExcludeFromLightBake)
            VoxelLightVolume::InvalidateWorldRegion(
                centre, reach, loss.lampGone ? VoxelLightVolume::InitialPropagateSteps : VoxelLightVolume::LivePropagateSteps);
        if (loss.cable.IsCut() && !loss.rules.cold)
            ConduitCut(loss.cable.EndA(), loss.cable.EndB(), centre);
    }
    if (connectivity != Voxels::Connectivity::None) {
        // What hangs in the air far away can wait until somebody sees it. A core that is gone cannot: missions wait for it.
        if (loss.rules.deferConnectivity && connectivity != Voxels::Connectivity::Core)
            connectivityPending = true;
        else
            ResolveConnectivity(loss.rules);
    }
    DestroyIfEmpty();
}

} // namespace Korvane::Voxels
