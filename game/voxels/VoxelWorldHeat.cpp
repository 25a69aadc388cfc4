#include "engine/core/SceneObject.h"
#include "engine/physics/Bodies.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/voxels/CellBox.h"
#include "game/voxels/KorvaneLayers.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorldLoss.h"

namespace Korvane::Voxels {

namespace {

constexpr int Molten = 127;           ///< the heat level at which a cell is gone
constexpr int RelightMelted = 7;      ///< more molten cells than this change the light

/// Heat levels a second that a melting ball's centre gives to a material. Soft ones all melt alike.
float MeltRate(float hardness) { return hardness < 0.4f ? 2316.8958f : Molten / (hardness * 0.14f) + 49.038464f; }

} // namespace

void VoxelWorld::MarkHot(Int3 cell)
{
    Chunk& chunk = chunks[ChunkIndex(cell.x / ChunkSize, cell.y / ChunkSize, cell.z / ChunkSize)];
    hotChunks += !chunk.hot;
    chunk.hot = true;
}

/// Gives a cell its heat level. It is black from then on, unless it stays clean.
void VoxelWorld::Warm(Int3 cell, int level, bool clean)
{
    const int scorched = clean ? heat.Get(cell.x, cell.y, cell.z) & 1 : 1;
    heat.Set(cell, static_cast<uint8_t>(level << 1 | scorched));
    FlagChunk(cell / ChunkSize, false);
    MarkHot(cell);
}

// ---- Melting --------------------------------------------------------------------------------------------------------

int VoxelWorld::MeltAll(Vec3 centre, float radius, float tickSeconds, std::vector<CarvedVoxel>* carved, int maxRecord)
{
    int melted = 0;
    const std::vector<Ref<VoxelWorld>> worlds = All; // melting may free worlds and make new ones
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!world || world->IsCondemned() || !world->IsInitialized() || world->voxelSize < CoarseVoxelSize)
            continue;
        const float reach = std::max(radius, 0.75f * world->voxelSize);
        if (world->SphereTouchesBounds(centre, world->voxelSize + reach))
            melted += world->MeltSphere(centre, reach, tickSeconds, carved, maxRecord);
    }
    return melted;
}

int VoxelWorld::MeltSphere(Vec3 centre, float radius, float tickSeconds, std::vector<CarvedVoxel>* carved, int maxRecord)
{
    if (!IsInitialized() || retired || !IsSane(centre) || !IsSane(radius) || !IsSane(tickSeconds))
        return 0;
    const Vec3 middle = Pose().PointToLocal(centre) / voxelSize - 0.5f;
    const float reach = radius / voxelSize, changedReach = radius + 2 * voxelSize;
    const CellBox box = CellBox::Around(middle - reach - 1.0f, middle + reach + 1.0f, Dims);
    if (box.IsEmpty())
        return 0;

    EnsureCanMutate();
    const bool nearProtected = HasProtectedOverlap(centre, changedReach);
    Loss loss{carved, maxRecord};
    box.Each([&](int x, int y, int z) { return NothingToCarve(x, y, z); }, [&](Int3 cell) {
        const auto type = static_cast<VoxelType>(voxels.Get(cell.x, cell.y, cell.z));
        const float distance = glm::distance(Vec3(cell), middle);
        if (type == VoxelType::Air || !(distance <= reach) || Unbreakable(type, Index(cell)) || (nearProtected && IsProtectedCell(cell)) ||
            InSolidZone(cell, type) || (outsideSolid && IsOuterLayer(cell)))
            return;
        const float rate = MeltRate(std::min(VoxelPalette::Hardness[static_cast<size_t>(type)], HardnessCap));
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

// ---- Where there is rock and where there is air ---------------------------------------------------------------------

float VoxelWorld::MarchSolid(Vec3 origin, Vec3 dir, float range, float maxSolid, std::vector<Vec2>& stretches, bool structureOnly)
{
    constexpr float Step = 0.1f, Gap = 0.3f; // a gap no wider than this doesn't end a stretch
    stretches.clear();
    if (!IsSane(range) || !IsSane(origin) || !IsSane(dir))
        return 0;
    if (range < 0 || !(maxSolid > 0))
        return std::min(range, 0.0f);
    dir = Normalised(dir);

    struct Candidate { const VoxelWorld* world; Vec3 start, step; }; // the ray in its cells
    std::vector<Candidate> candidates;
    for (const Ref<VoxelWorld>& world : All) {
        if (!world || !world->IsInitialized() || !world->IsActive() || world->retired)
            continue;
        const int layer = world->Object().Layer();
        if ((1 << layer & ~KorvaneLayers::PlayerWeaponMask) || (structureOnly && world->IsCombatTarget()) ||
            !world->WorldBounds().Ray(origin, dir, range))
            continue;
        const Transform& pose = world->Pose();
        candidates.push_back({world.Get(), pose.PointToLocal(origin) / world->voxelSize, pose.VectorToLocal(dir) / world->voxelSize});
    }

    float t = 0, solid = 0, start = 0, last = -1; // `last` solid sample of the open stretch
    const auto close = [&] {
        if (last >= 0)
            stretches.push_back({start, last + Step});
        last = -1;
    };
    for (; t <= range && solid < maxSolid; t += Step) {
        if (HasProtectedOverlap(origin + dir * t, 0))
            break;
        const bool hit = std::any_of(candidates.begin(), candidates.end(), [&](const Candidate& c) {
            return c.world->Get(Int3(glm::floor(c.start + c.step * t))) != VoxelType::Air;
        });
        if (hit) {
            if (last < 0)
                start = t;
            last = t;
            solid += Step;
        } else if (t > last + Gap) {
            close();
        }
    }
    close();
    return std::min(t, range);
}

bool VoxelWorld::IsSolidStructureAt(Vec3 worldPos, float radius, const SceneObject* ignoreRoot)
{
    const float reach = radius * 0.72f;
    int surrounding = 0; // worlds that stand for all the rock around them
    bool insideOne = false;
    for (const Ref<VoxelWorld>& world : StaticSolids) {
        if (!world || !world->IsInitialized() || world->retired || world->dynamicBody || world->passable || (ignoreRoot && world->Object().IsUnder(*ignoreRoot)))
            continue;
        const int layer = world->Object().Layer();
        if (layer == KorvaneLayers::Enemy || layer == KorvaneLayers::Fragment ||
            (world->connectivity == Voxels::Connectivity::Core && world->Object().Get<MovingBody>()))
            continue;
        const Bounds& bounds = world->WorldBounds();
        if (world->outsideSolid) {
            ++surrounding;
            insideOne |= bounds.Contains(worldPos);
        } else if (bounds.SquaredDistance(worldPos) > reach * reach) {
            continue;
        }
        if (world->ContainsSolidAtWorld(worldPos))
            return true;
        if (reach > 0.05f)
            for (const Vec3 side : {Right, Left, Up, Down, Forward, Back})
                if (world->ContainsSolidAtWorld(worldPos + side * reach))
                    return true;
    }
    if (surrounding != 1 || insideOne)
        return false;
    const Camera* camera = Camera::Main();
    return !camera || camera->clear != Camera::Clear::Sky; // under a sky, the outside is air
}

Vec3 VoxelWorld::EnsureOpenAir(Vec3 desired, float radius, float searchRadius, const SceneObject* ignoreRoot)
{
    constexpr float Nearest = 1.2f;
    constexpr int Shells = 4;
    QueryFilter walls(KorvaneLayers::StructureMask);
    walls.backFaces = true;
    const auto isFree = [&](Vec3 at) { return !IsSolidStructureAt(at, radius, ignoreRoot) && !Physics::Overlaps(at, radius, walls); };
    if (isFree(desired))
        return desired;
    for (int shell = 0; shell < Shells; ++shell) {
        const float distance = Nearest + (searchRadius - Nearest) * shell / (Shells - 1);
        for (int x = -1; x <= 1; ++x)
            for (int y = -1; y <= 1; ++y)
                for (int z = -1; z <= 1; ++z) {
                    const Vec3 at = desired + Normalised(Vec3(x, y, z)) * distance;
                    if ((x || y || z) && isFree(at))
                        return at;
                }
    }
    return desired;
}

// ---- Power outages --------------------------------------------------------------------------------------------------

bool VoxelWorld::IsExtinguishableFixture(VoxelType type)
{
    using enum VoxelType;
    switch (type) {
    case GlowingOre: case LightPanel: case Conduit: case AccentStrip: case CoreGlow: case TrimCyan: case FuelMistGreen: case FuelMistCyan: return true;
    default: return false;
    }
}

int VoxelWorld::ExtinguishAllFixturesNear(Vec3 centre, float horizRadius, float vertRadius, const std::function<bool(Vec3)>& isReachable)
{
    if (!IsSane(centre) || !IsSane(horizRadius) || !IsSane(vertRadius))
        return 0;
    const Vec3 half{horizRadius, vertRadius, horizRadius};
    int count = 0;
    const std::vector<Ref<VoxelWorld>> worlds = All;
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!world || !world->IsInitialized() || world->dynamicBody || world->passable || world->IsVolatileProp || world->retired ||
            world->connectivity == Voxels::Connectivity::Core)
            continue;
        const int layer = world->Object().Layer();
        if (layer == KorvaneLayers::Enemy || layer == KorvaneLayers::Fragment || !world->WorldBounds().Touches(Bounds::Around(centre, half + 0.5f)))
            continue;

        const Bounds local = world->InCells(Bounds::Around(centre, half));
        const auto skips = [&](int x, int y, int z) {
            uint8_t value;
            return world->voxels.IsPaged() && world->voxels.IsUniformAt(x, y, z, value) && !IsExtinguishableFixture(static_cast<VoxelType>(value));
        };
        CellBox::Around(local.min - 1.0f, local.max + 1.0f, world->Dims).Each(skips, [&](Int3 cell) {
            if (!IsExtinguishableFixture(world->Get(cell)))
                return;
            const Vec3 at = world->VoxelCenterWorld(cell), off = at - centre;
            if (std::hypot(off.x, off.z) > horizRadius || std::abs(off.y) > vertRadius || (isReachable && !isReachable(at)))
                return;
            world->Repaint(cell, VoxelType::PanelDark);
            ++count;
        });
    }
    return count;
}

} // namespace Korvane::Voxels
