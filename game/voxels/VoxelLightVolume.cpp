/*
 * Bakes the light of all standing worlds into one grid, uploads it for the shaders and relights
 * parts of it when cells change. `BuildForRoot` sizes the grid and waits for a full bake; later
 * changes are queued as boxes, and `LateUpdate` runs them through the same job chain one at a time
 * in the background. Jobs refer to the grid and palettes by reference, so whatever replaces those
 * must first wait through `FinishRunning`. Stamps read the worlds' cells, so code that carves a
 * world has to call `EnsureCanMutate` before it writes. `RebuildDirtyNow` and `SampleWorldLight`
 * wait for running work instead of leaving it to a later frame.
 */
#include "game/voxels/VoxelLightVolume.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/ShaderValues.h"
#include "engine/render/Texture.h"
#include "game/common/Sane.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/VoxelWorld.h"

#include <algorithm>
#include <array>

namespace Korvane::Voxels {
namespace {

constexpr float Margin = 4;              ///< air around the level that is lit too
constexpr float FarthestWorld = 260;     ///< from the origin; scenery beyond is not lit by this
constexpr float WeakestEmission = 0.15f; ///< a dimmer material lights nothing but itself

float Largest(Vec3 of) { return std::max({of.x, of.y, of.z}); }

/// What a material throws into the air around it, before the level's mood.
Vec3 Spill(VoxelType type, Vec3 emission)
{
    // Zero means that the material is no emitter at all. `SpireWindows` has no emission in the
    // material table, so its spill is a colour of its own and ignores the argument.
    switch (type) {
    case VoxelType::RobotCore:
    case VoxelType::SpawnerRed: return emission * 0.24f;
    case VoxelType::LightPanel:
    case VoxelType::CoreGlow:
    case VoxelType::SlitWhite:
    case VoxelType::SkyPanel: return emission * 1.45f;
    case VoxelType::ServerWall:
    case VoxelType::RootWhite:
    case VoxelType::HazardLit: return Zero;
    case VoxelType::GlowingOre: return emission * 0.3f; // flecks all over the rock: more, and every cave turned their teal
    case VoxelType::SpireWindows: return {0.34f, 0.17f, 0.05f};
    default: return Largest(emission) < WeakestEmission ? Zero : emission * 1.15f;
    }
}

} // namespace

Ref<VoxelLightVolume> VoxelLightVolume::active;
bool VoxelLightVolume::stampRunning = false;

std::vector<Vec4> VoxelLightVolume::BuildGiPalette(std::span<const VoxelPaletteEntry> materials, bool backupPower)
{
    std::vector<Vec4> palette(256, Vec4{0}); // any byte finds an entry
    // Starts after 0, which is air, so its w stays 0. `materials` needs at least
    // `VoxelPalette::Count` entries, as they are read without a check.
    for (int i = 1; i < VoxelPalette::Count; ++i) {
        const auto type = static_cast<VoxelType>(i);
        Vec3 emission = materials[i].emission;
        if (backupPower) {
            emission *= VoxelPalette::BackupSpill(type);
            // Has to come before `Spill`, which applies no such limit to the big panels. A
            // `LightPanel` falls from 1.5 to 0.045 and is dropped here; otherwise it would still
            // count as a hit and pull down the average of a cell's seed.
            if (Largest(emission) < WeakestEmission)
                continue;
        }
        const Vec3 spill = Spill(type, emission);
        // `BounceScale()` is read now, so a later change of it shows only in palettes built after
        // that.
        if (spill != Zero)
            palette[i] = Vec4(VoxelPalette::IsUlmecPurple(type) ? spill : spill * Facility::FacilityEmergency::BounceScale(), 1);
    }
    return palette;
}

bool VoxelLightVolume::IsGiEmitter(VoxelType type)
{
    // Filled on the first call from the common materials at full power. A world's own `Materials`,
    // backup power and `BounceScale()` play no part in the answer.
    static const auto emits = [] {
        std::array<bool, 256> table{};
        for (int i = 1; i < VoxelPalette::Count; ++i)
            table[i] = Spill(static_cast<VoxelType>(i), VoxelPalette::Get(static_cast<VoxelType>(i)).emission) != Zero;
        return table;
    }();
    return emits[static_cast<uint8_t>(type)];
}

void VoxelLightVolume::ResetStatics()
{
    active = nullptr;
    stampRunning = false;
    ShaderGlobals().Set("_KvnLightVolOrigin", Vec4{0}); // shaders take this as "no volume"
}
static const Hooks::Anew atLoad(VoxelLightVolume::ResetStatics);

VoxelLightVolume::Worlds VoxelLightVolume::CollectStaticWorlds()
{
    // Gathered anew for each relight, so worlds retired since the bake drop out. The distance
    // counts to a world's centre; one that reaches farther out is still taken whole.
    Worlds standing;
    for (const Ref<VoxelWorld>& world : VoxelWorld::All)
        if (world && world->IsInitialized() && !world->IsDynamicBody() && !world->ExcludeFromLightBake && !world->IsRetired() &&
            glm::length(world->WorldBounds().Centre()) <= FarthestWorld)
            standing.push_back(world);
    return standing;
}

Bounds VoxelLightVolume::Built(VoxelWorld& world)
{
    // The grid holds light for places as the worlds were built. What has been nudged since is
    // taken off here, and `ScheduleBoxJobs` adds it again when it looks up cells.
    const Bounds now = world.WorldBounds();
    return {now.min - world.Nudged, now.max - world.Nudged};
}

VoxelLightVolume* VoxelLightVolume::BuildForRoot(SceneObject& root)
{
    if (VoxelLightVolume* old = root.Get<VoxelLightVolume>())
        old->Release();
    const Worlds worlds = CollectStaticWorlds();
    if (worlds.empty()) {
        ShaderGlobals().Set("_KvnLightVolOrigin", Vec4{0});
        return nullptr;
    }
    Bounds all;
    for (const Ref<VoxelWorld>& world : worlds)
        all.Add(Built(*world));
    auto& volume = root.GetOrAdd<VoxelLightVolume>();
    volume.InitializeGrid(all.Grown(Margin), worlds);
    return &volume;
}

const std::vector<Vec4>& VoxelLightVolume::GiPaletteOf(const VoxelWorld& world)
{
    if (world.Materials.empty())
        return world.DataCoreSpillOff ? giNoCore : world.BackupPower ? giBackup : giPalette;
    // Keyed by the address of the table, so worlds that share one share its palette. The map keeps
    // its entries in place as others are added, which matters because scheduled stamps hold
    // references to them. An empty entry is one not built yet.
    std::vector<Vec4>& own = giOwn[world.Materials.data()];
    if (own.empty())
        own = BuildGiPalette(world.Materials);
    return own;
}

void VoxelLightVolume::InitializeGrid(const Bounds& all, const Worlds& worlds)
{
    Release();
    const Vec3 size = all.Size();
    const auto cells = [&](float cell) {
        const Vec3 count = glm::ceil(size / cell);
        return count.x * count.y * count.z;
    };
    // A level of 200 x 60 x 200 m starts at 1.5 m with 718,240 cells, still has 300,000 at 2 m and
    // settles at 2.5 m with 153,600. At 4 m the search ends, whatever the count.
    float cell = Largest(size) > 45 ? 1.5f : 1;
    while (cell < 4 && cells(cell) > MaxGridCells)
        cell += 0.5f;

    grid.cellSize = cell;
    // The origin snaps down to a multiple of the cell size: -10.3 becomes -10.5 with cells of 1.5
    // m. The number of cells is therefore measured from the snapped origin, or the far end could
    // be cut off.
    grid.origin = cell * glm::floor(all.min / cell);
    grid.Resize(glm::max(Int3{4}, Int3(glm::ceil((all.max - grid.origin) / cell))));
    giPalette = BuildGiPalette(VoxelWorld::Palette());
    giBackup = BuildGiPalette(VoxelWorld::Palette(), true);
    giOwn.clear();
    giNoCore = giPalette;
    giNoCore[static_cast<size_t>(VoxelType::DataCore)] = Vec4{0};
    initialized = true;
    active = this;
    // No world is tracked, since this thread waits for the chain and cannot carve meanwhile.
    ScheduleBoxJobs({Int3{0}, grid.dims}, worlds, InitialPropagateSteps, false, Jobs::Priority::Normal).Complete();
    Upload();
    uploadPending = true; // the second upload takes memory, too: in the first frame rather than in a fight
}

Job VoxelLightVolume::ScheduleBoxJobs(LightBox box, const Worlds& worlds, int propagateSteps, bool track, Jobs::Priority priority)
{
    activeWorlds.clear();
    activeStampJob = {};
    if (glm::any(glm::lessThan(box.size, Int3{1})))
        return {};
    // The job is copied into the lambda, so a local like `stamp` may go out of scope. What the job
    // refers to, such as the grid and the palettes, must last until it has run.
    const auto run = [&](auto job, int slices, const Job& after) {
        return Jobs::ScheduleFor(
            slices, 2, [job](int slice) { job.Execute(slice); }, after, priority);
    };
    Job last = run(ClearLightBoxJob{grid, box}, box.size.z, {});

    const Vec3 corner = grid.origin + grid.cellSize * Vec3(box.min);
    const Bounds place{corner, corner + grid.cellSize * Vec3(box.size)};
    for (const Ref<VoxelWorld>& at : worlds) {
        if (!at || !at->IsInitialized())
            continue;
        VoxelWorld& world = *at;
        const Bounds built = Built(world);
        if (!built.Touches(place))
            continue;
        const int leak = world.OutsideSolid() ? 0 : 1; // one more cell catches the light that leaves its surface
        const Int3 first = glm::max(Int3(glm::floor((built.min - grid.origin) / grid.cellSize)) - leak, box.min);
        // `end` is one past the last cell. A world from 2.3 to 5.7 on cells of 1 m with a leak of
        // 1 gives 1 to 7, that is cells 1 to 6, before the box cuts it.
        const Int3 end = glm::min(Int3(glm::floor((built.max - grid.origin) / grid.cellSize)) + leak + 1, box.min + box.size);
        if (glm::any(glm::greaterThanEqual(first, end)))
            continue;
        if (track)
            activeWorlds.push_back(&world);

        const float inverse = 1 / world.VoxelSize();
        Mat4 moved{1};
        moved[3] = Vec4(world.Nudged, 1);
        StampWorldLightJob stamp{grid, {first, end - first}, world.VoxelReader(), GiPaletteOf(world)};
        // Read from right to left: a place as built is moved to where the world stands now, turned
        // into its local space and scaled to cells. `worldOrigin` below does the same for a world
        // that is hardly turned.
        stamp.worldToVoxel = Mat4(Mat3(inverse)) * world.Pose().ToLocal() * moved;
        stamp.axisAligned = Angle(world.Pose().Rotation(), NoTurn) < 0.05f;
        stamp.worldOrigin = world.Pose().Position() - world.Nudged;
        stamp.invVoxelSize = inverse;
        stamp.emissionScale = world.EmissionScale;
        stamp.outsideSolid = world.OutsideSolid();
        // A grid cell of 1 m over voxels of 0.5 m takes 2 samples per axis; over voxels of 0.25 m
        // it takes 3, so 27 in all instead of 8.
        stamp.subSteps = Round(grid.cellSize * inverse) > 2 ? 3 : 2;
        last = run(stamp, stamp.range.size.z, last);
    }
    // The last job that reads voxels. The later ones work on the grid alone, so carving has to
    // wait only for this one.
    activeStampJob = last;

    last = run(FinalizeLightSeedsJob{grid, box}, box.size.z, last);
    std::vector<Vec3>*from = &grid.lightA, *to = &grid.lightB;
    // `from` holds the newest light after each swap. `SampleWorldLight` reads `lightA`, which is
    // the newest only after an even number of steps, like the 10 and 6 of the two constants.
    for (int step = 0; step < propagateSteps; ++step, std::swap(from, to))
        last = run(PropagateVoxelLightJob{grid, box, *from, *to}, box.size.z, last);
    return run(SmoothAndPackLightJob{grid, box, *from}, box.size.z, last);
}

void VoxelLightVolume::MarkDirtyBounds(const Bounds& bounds, int reach)
{
    if (bounds.IsEmpty() || !IsSane(bounds.min) || !IsSane(bounds.max))
        return;
    const auto cell = [&](Vec3 place) {
        // Clamped before the conversion, so a far-off place cannot overflow an int; a change
        // outside the grid falls on its border cells.
        return Int3(glm::clamp(glm::floor((place - grid.origin) / grid.cellSize), Vec3{0}, Vec3(grid.dims - 1)));
    };
    Change next{glm::max(cell(bounds.min) - reach, Int3{0}), glm::min(cell(bounds.max) + reach, grid.dims - 1), reach};
    // Where a hall comes down, changes lie at all its ends. One box around all of them would be the whole hall, and a pilot who
    // shoots meanwhile would wait 25 ms for it.
    constexpr size_t MostWaiting = 8;
    // Two boxes of 13 cells a side, 4 cells apart along one axis, join: 2,873 cells against 4,394
    // for both. At 20 cells apart they would need 5,577 and stay separate. The size doesn't shrink
    // before the pass ends, so with eight waiting all of them join, and the queue never holds more
    // than eight.
    std::erase_if(changes, [&](const Change& other) {
        const Change both{glm::min(next.min, other.min), glm::max(next.max, other.max), std::max(next.reach, other.reach)};
        const bool joins = changes.size() >= MostWaiting || both.Cells() <= next.Cells() + other.Cells();
        if (joins)
            next = both;
        return joins;
    });
    changes.push_back(next);
}

void VoxelLightVolume::InvalidateWorldBounds(const Bounds& bounds, int reach)
{
    if (VoxelLightVolume* volume = Active(); volume && volume->initialized)
        volume->MarkDirtyBounds(bounds, reach);
}

void VoxelLightVolume::InvalidateWorldRegion(Vec3 centre, float radius, int reach)
{
    InvalidateWorldBounds(Bounds::Around(centre, Vec3{radius}), reach);
}

Job VoxelLightVolume::RelightNext(bool track, Jobs::Priority priority)
{
    // A copy, because erasing would leave a reference to the front pointing at something else.
    const Change next = changes.front();
    changes.erase(changes.begin());
    return ScheduleBoxJobs({next.min, next.max - next.min + 1}, CollectStaticWorlds(), next.reach, track, priority);
}

void VoxelLightVolume::LateUpdate()
{
    if (!initialized)
        return;
    if (stampRunning && activeStampJob.IsDone()) {
        stampRunning = false; // from here on, carving need not wait
        activeWorlds.clear();
    }
    // Only one chain runs at a time, since all of them write the same grid.
    if (jobRunning) {
        if (!activeJob.IsDone())
            return;
        FinishRunning();
    }
    // Changes that wait for each other are shown together.
    const bool isLate = Time::Unscaled() >= nextUpdateAt;
    if (uploadPending && (isLate || changes.empty())) {
        Upload();
        nextUpdateAt = Time::Unscaled() + RelightSeconds;
    } else if (!changes.empty() && (isLate || uploadPending)) {
        // The first change after a pause sets the time by which its group is shown. Started at
        // 1.00 s and done at 1.05 s, it waits while others are relit, and all are uploaded once
        // 1.22 s has passed or the queue is empty.
        if (!uploadPending)
            nextUpdateAt = Time::Unscaled() + RelightSeconds;
        activeJob = RelightNext(true, Jobs::Priority::Background);
        jobRunning = stampRunning = true;
    }
}

void VoxelLightVolume::FinishStampOf(const VoxelWorld& world)
{
    VoxelLightVolume* volume = Active();
    if (!volume || std::find(volume->activeWorlds.begin(), volume->activeWorlds.end(), &world) == volume->activeWorlds.end())
        return;
    // Waits for the stamps of all tracked worlds, as they are one chain, and so all of them are
    // free afterwards. The light goes on spreading in the background.
    volume->activeStampJob.Complete();
    volume->activeWorlds.clear();
    stampRunning = false;
}

void VoxelLightVolume::FinishRunning()
{
    if (!jobRunning)
        return;
    activeJob.Complete();
    activeWorlds.clear();
    jobRunning = stampRunning = false;
    uploadPending = true;
}

void VoxelLightVolume::RebuildDirtyNow()
{
    if (!initialized)
        return;
    FinishRunning();
    while (!changes.empty()) {
        // Each box is completed before the next is scheduled, and the texture is uploaded just
        // once, after the last.
        RelightNext(false, Jobs::Priority::Normal).Complete();
        uploadPending = true;
    }
    if (uploadPending)
        Upload();
}

Color VoxelLightVolume::SampleWorldLight(Vec3 worldPos)
{
    if (!initialized)
        return {0, 0, 0, 1};
    FinishRunning();
    // Light belongs to cell centres, hence the half. On cells of 1 m, a place 2.75 m past the
    // origin gives 2.25: cells 2 and 3, with a quarter of the second. Beyond the border the
    // outermost cell counts.
    const Vec3 exact = (worldPos - grid.origin) / grid.cellSize - 0.5f;
    const Int3 low(glm::clamp(glm::floor(exact), Vec3{0}, Vec3(grid.dims - 1)));
    const Int3 high = glm::min(low + 1, grid.dims - 1);
    const Vec3 share = glm::clamp(exact - Vec3(low), Vec3{0}, Vec3{1});
    const auto along = [&](int y, int z) {
        return glm::mix(grid.lightA[grid.Idx(low.x, y, z)], grid.lightA[grid.Idx(high.x, y, z)], share.x);
    };
    const auto layer = [&](int z) { return glm::mix(along(low.y, z), along(high.y, z), share.y); };
    return Color(glm::mix(layer(low.z), layer(high.z), share.z), 1);
}

void VoxelLightVolume::Upload()
{
    uploadPending = false;
    // An odd number of rows: where it is now a power of two and now not, software drawing compiles its programs anew.
    constexpr int Width = 1024;
    // The extra row holds what is left over from the division: 280,000 texels fill 273 rows and a
    // part, which makes 274 and then 275.
    const int rows = static_cast<int>(grid.texels.size() / Width + 1) | 1;
    const auto pixels = std::as_bytes(std::span(grid.texels));
    // The texture can be reused because the grid keeps its size as long as it exists; `Release`
    // drops both together.
    if (texture)
        texture->Upload(pixels);
    else
        texture = Texture::Create({Width, rows}, {.format = Texture::Format::Rgba32U, .smooth = false, .repeats = true}, pixels);
    ShaderGlobals().Set("_KvnLightVol", texture);
    ShaderGlobals().Set("_KvnLightVolOrigin", Vec4(grid.origin + grid.cellSize * 0.5f, 1 / grid.cellSize));
    ShaderGlobals().Set("_KvnLightVolSize", Vec4(grid.dims, 1 / static_cast<float>(Width * rows)));
}

void VoxelLightVolume::Disabled()
{
    FinishRunning();
    uploadPending = false;
    // A volume that is no longer the active one must not switch off its successor.
    if (Active() == this)
        ResetStatics();
}

void VoxelLightVolume::Release()
{
    // Waits for the jobs first; they would otherwise write into the grid freed below.
    Disabled();
    initialized = false;
    changes.clear();
    grid = {};
    texture = nullptr;
}

} // namespace Korvane::Voxels
