/*
 * Turns changed cells into the picture and the collider. LateUpdate starts a flush that gathers
 * dirty chunks into waves, meshes each wave on the workers and stores the results on the calling
 * thread. A chunk's `dirty` flag falls once its result is stored, but `colliderDirty` lasts until
 * Renewed, because the steps before it still need to know what changed shape. Both components are
 * created at a world's first flush.
 */
#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/CellCollider.h"
#include "engine/render/CellRenderer.h"
#include "engine/render/Material.h"
#include "game/voxels/VoxelMeshJob.h"
#include "game/voxels/VoxelWorld.h"

#include <algorithm>

namespace Korvane::Voxels {

/// One chunk on its way through the workers.
struct VoxelWorld::Meshing {
    // World and chunk are held by reference, so the list of chunks must not be resized while a
    // wave is under way.
    VoxelWorld& world;
    Chunk& chunk;
    VoxelMeshJob job;
    VoxelMeshJob::Result result;
};

const std::shared_ptr<Engine::Material>& VoxelWorld::Material()
{
    if (!material)
        material = Engine::Material::Create("Korvane/VoxelLit", "M_Voxel (runtime)");
    return material;
}

CellRenderer* VoxelWorld::Picture() const { return picture.Get(); }
CellCollider* VoxelWorld::Solid() const { return solid.Get(); }
int VoxelWorld::TriangleCount() const { return picture ? picture->TriangleCount() : 0; }

void VoxelWorld::Update()
{
    if (connectivityPending)
        ResolveDeferredConnectivity();
    if (hotChunks > 0)
        Cool();
}

void VoxelWorld::LateUpdate()
{
    if (anyDirty)
        FlushAllDirtyNow(); // the first world with changes serves all
}

void VoxelWorld::FlushAllDirtyNow() { Flush(All); }

void VoxelWorld::RebuildDirtyNow()
{
    const Ref<VoxelWorld> self(*this);
    Flush({&self, 1});
}

void VoxelWorld::Flush(std::span<const Ref<VoxelWorld>> worlds)
{
    std::vector<Meshing> wave;
    wave.reserve(RebuildWave);
    const auto runWave = [&] {
        // Each job writes to its own entry alone. Picture and collider are touched in the loop
        // below, after the workers are done.
        Jobs::For(static_cast<int>(wave.size()), 1, [&](int i) { wave[i].result = wave[i].job.Execute(); });
        for (Meshing& done : wave) {
            const Int3 place = done.chunk.min / ChunkSize;
            done.world.picture->SetChunk(place, std::move(done.result.faces));
            // A chunk that merely changed its heat keeps its collider mask.
            if (done.chunk.colliderDirty)
                done.world.solid->Grid().SetMask(place, done.result.solid);
            done.chunk.dirty = false; // only now: what a failure left undone is served by the next flush
        }
        wave.clear();
    };

    // Asked again after the last wave. Renewed clears `anyDirty`, so a world listed twice is
    // renewed once.
    const auto waits = [](const Ref<VoxelWorld>& world) {
        return world && world->IsInitialized() && world->anyDirty && !world->IsCondemned();
    };
    for (const Ref<VoxelWorld>& world : worlds) {
        if (!waits(world))
            continue;
        world->EnsurePicture();
        // Has to come before the job is made and the chunks are walked: it may replace the hidden
        // air that the job points to, and mark further chunks as dirty.
        world->FindHiddenAir();
        VoxelMeshJob job = world->CreateMeshJob();
        for (Chunk& chunk : world->chunks) {
            if (!chunk.dirty)
                continue;
            const Int3 place = chunk.min / ChunkSize;
            if (bool full; world->NothingToMesh(chunk, full)) {
                world->picture->SetChunk(place, nullptr);
                full ? world->solid->Grid().SetFull(place) : world->solid->Grid().SetOpen(place);
                chunk.dirty = false;
                continue;
            }
            // The job is copied into the wave for each chunk, and its corner is all that differs
            // within a world.
            job.chunkMin = chunk.min;
            wave.push_back({*world, chunk, job, {}});
            if (wave.size() == RebuildWave)
                runWave();
        }
    }
    // Runs the remainder that didn't fill a wave. Renewed must not announce chunks whose results
    // aren't stored yet.
    runWave();
    for (const Ref<VoxelWorld>& world : worlds)
        if (waits(world))
            world->Renewed();
}

/// Tells collider and picture once what changed shape since the last flush.
void VoxelWorld::Renewed()
{
    anyDirty = false;
    Int3 min = Dims, end{0};
    for (Chunk& chunk : chunks)
        if (std::exchange(chunk.colliderDirty, false)) {
            min = glm::min(min, chunk.min);
            end = glm::max(end, chunk.min + ChunkSize);
            picture->Renewed(chunk.min, glm::min(chunk.min + ChunkSize, Dims));
        }
    // No chunk changed shape, so `end` is still at its start value and the collider needs no word.
    if (end == Int3{0})
        return;
    // `end` lies one past the last cell, while the collider is told the last cell itself. With 40
    // cells along an axis and chunks of 16, the last chunk would end at 48; it is cut to 40, and
    // 39 is passed on.
    end = glm::min(end, Dims);
    solid->SetEnabled(!passable);
    solid->Renewed(min, end - 1);
}

/// Whether a chunk of a large terrain is all air or buried in rock, which most of them are.
bool VoxelWorld::NothingToMesh(const Chunk& chunk, bool& full) const
{
    const Int3 page = chunk.min / ChunkSize;
    uint8_t value;
    // `full` is left unset here, so callers may read it only after a true result.
    if (!voxels.IsUniform(page, value))
        return false;
    full = value != 0;
    if (!full)
        return true;
    if (glm::any(glm::greaterThan(chunk.min + ChunkSize, Dims)))
        return false; // part of the chunk lies outside, and a collider has nothing there
    // A solid chunk shows no face if its six neighbours are solid throughout. At the border of the
    // world `outsideSolid` decides instead.
    return std::ranges::all_of(SixNeighborSteps, [&](Int3 step) {
        const Int3 next = page + step;
        if (glm::any(glm::lessThan(next, Int3{0})) || glm::any(glm::greaterThanEqual(next, chunkCounts)))
            return outsideSolid;
        return voxels.IsUniform(next, value) && value != 0;
    });
}

/// For bodies too small to fly into. Chunks in which air was opened or closed are meshed anew.
void VoxelWorld::FindHiddenAir()
{
    constexpr float Small = 8; // metres
    const int longest = std::max({Dims.x, Dims.y, Dims.z});
    const auto isReshaped = [](const Chunk& chunk) { return chunk.colliderDirty; };
    // Changes of heat can't open or close air, so without a reshaped chunk the earlier result
    // stays in use.
    if (outsideSolid || longest > HiddenAir::MostCells || static_cast<float>(longest) * voxelSize > Small ||
        std::ranges::none_of(chunks, isReshaped))
        return;
    auto now = std::make_shared<const HiddenAir>(voxels.AsReader());
    // A hole in one chunk can open air in another that wasn't touched. The comparison reaches one
    // cell beyond each chunk, because faces at its rim depend on the cells next door. The first
    // time there is nothing to compare with.
    if (hiddenAir)
        for (Chunk& chunk : chunks)
            chunk.dirty |= !now->IsSameIn(*hiddenAir, chunk.min - 1, chunk.min + ChunkSize + 1);
    hiddenAir = std::move(now);
}

VoxelMeshJob VoxelWorld::CreateMeshJob() const
{
    // The job borrows from the world through readers and a bare pointer, so it must not outlive
    // the flush. Materials of the world's own come before the backup palette, and that before the
    // usual one.
    return {
        .voxels = voxels.AsReader(),
        .heat = heat.AsReader(),
        .palette = !Materials.empty() ? Materials
                   : BackupPower      ? BackupPalette()
                                      : Palette(),
        .dims = Dims,
        .chunkSize = ChunkSize,
        .hidden = hiddenAir.get(),
        .outsideSolid = outsideSolid,
        .ambientOcclusion = AmbientOcclusion,
        .greedy = GreedyMeshing,
        .endsWhereHidden = FacesEndWhereHidden,
        .shaderJitter = ShaderJitter,
        .weathering = Weathering,
        .emissionScale = EmissionScale,
        .tech = TechGlitch,
        .roomMin = roomMin,
        .roomMax = roomMax,
        .roomShade = RoomShade,
        .roomGlow = RoomGlow,
    };
}

void VoxelWorld::EnsurePicture()
{
    // The collider comes first, since the picture is given a pointer to its grid.
    if (!solid) {
        solid = Object().Add<CellCollider>();
        solid->Resize(Dims, voxelSize);
    }
    if (!picture) {
        picture = Object().Add<CellRenderer>();
        picture->material = Material();
        picture->Resize(Dims, voxelSize, ChunkSize);
        picture->SetSolid(&solid->Grid(), outsideSolid);
    }
}

} // namespace Korvane::Voxels
