/*
 * Times the way from voxel cells to meshes, for single chunks, a drone, and a whole level on one
 * or many threads. Rooms builds one large level from a fixed seed, and Level shares it between the
 * benchmarks. Its constructor fills everything with rock, carves and furnishes the rooms, and only
 * then meshes each chunk once to list those with visible faces. MeshChunk and MeshLevel work
 * through that list, while RebuildWorld copies all cells into a VoxelWorld and rebuilds it.
 */
#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/CellRenderer.h"
#include "engine/render/FarShape.h"
#include "game/voxels/BitMesher.h"
#include "game/voxels/PlainMesher.h"
#include "game/voxels/VoxelStampLoader.h"
#include "game/voxels/VoxelWorld.h"

#include <benchmark/benchmark.h>

#include <random>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// Sixty lined and furnished rooms in rock: 35 million cells.
struct Rooms {
    // In cells. The level is 480 × 192 × 384; each room has a margin of (96 - 76) / 2 = 10 cells
    // on every side, of which its lining takes 2, so 16 cells of rock remain between neighbours.
    static constexpr Int3 Count{5, 3, 4}, Pitch{96, 64, 96}, Size{76, 44, 76};

    VoxelStore voxels = VoxelStore::Paged(Count * Pitch), heat = VoxelStore::Paged(Count * Pitch);
    std::vector<VoxelPaletteEntry> palette = VoxelPalette::CreateNative(false);
    std::vector<Int3> surface; ///< chunks with visible faces
    // A fixed seed gives the same rooms in each run, so that results can be compared.
    std::mt19937 dice{5};

    // The cells from min up to but not including max; later boxes overwrite earlier ones.
    void Box(Int3 min, Int3 max, auto typeAt)
    {
        for (int z = min.z; z < max.z; ++z)
            for (int y = min.y; y < max.y; ++y)
                for (int x = min.x; x < max.x; ++x)
                    voxels.Set(x, y, z, static_cast<uint8_t>(typeAt(x, y, z)));
    }

    Rooms()
    {
        using enum VoxelType;
        const std::vector<uint8_t> rock(VoxelStore::PageCells, static_cast<uint8_t>(DarkRock));
        const Int3 pages = voxels.Pages();
        for (int page = 0; page < pages.x * pages.y * pages.z; ++page)
            voxels.SetPages(page, 1, rock, 0);
        for (int z = 0; z < Count.z; ++z)
            for (int y = 0; y < Count.y; ++y)
                for (int x = 0; x < Count.x; ++x)
                    Room(Int3{x, y, z} * Pitch + (Pitch - Size) / 2);
        // Must come after the rooms, since it asks the real mesher which chunks have faces. Chunks
        // wholly in rock or in air would make the averages look better than they are.
        for (int z = 0; z < pages.z; ++z)
            for (int y = 0; y < pages.y; ++y)
                for (int x = 0; x < pages.x; ++x)
                    if (Job(Int3{x, y, z} * 16).Execute().faces)
                        surface.push_back(Int3{x, y, z} * 16);
    }

    void Room(Int3 min)
    {
        using enum VoxelType;
        const Int3 max = min + Size;
        // Fills the whole block, two cells larger than the room on each side. Hollowing it out
        // afterwards leaves a lining two cells thick, so the order of the two boxes matters.
        Box(min - 2, max + 2, [](int x, int y, int z) { // panels between ribs
            if (x % 32 == 0 || y % 32 == 0 || z % 32 == 0)
                return CoreSteel;
            constexpr VoxelType Panels[] = {Concrete, Concrete, PanelLight, PanelDark, FloorPlate};
            // Panels are 8 cells wide. Cell (9, 17, 8) gives 1 * 7 + 2 * 3 + 1 * 5 = 18, and 18 %
            // 5 = 3 picks PanelDark.
            return Panels[(x / 8 * 7 + y / 8 * 3 + z / 8 * 5) % 5];
        });
        Box(min, max, [](int, int, int) { return Air; });
        // From `from` up to but not including `to`, which must be larger. A plain remainder gives
        // the same numbers with every standard library, unlike its distributions.
        const auto roll = [&](int from, int to) { return from + static_cast<int>(dice() % (to - from)); };
        for (int i = 0; i < 230; ++i) { // boxes, pipes and lamps on floor, walls and ceiling
            const int axis = roll(0, 3);
            Int3 size{roll(1, 12), roll(1, 6), roll(1, 12)}, at;
            // At most 4 cells deep along the chosen axis, so that things lie flat against their
            // wall.
            size[axis] = roll(1, 5);
            // The largest start still leaves room for the size, so nothing sticks out into the
            // lining.
            for (int a = 0; a < 3; ++a)
                at[a] = roll(min[a], max[a] - size[a]);
            // Moves the thing from its random place to one of the two walls across the axis: odd
            // ones to the lower, even ones to the upper. With axis 1 these are floor and ceiling.
            at[axis] = i & 1 ? min[axis] : max[axis] - size[axis];
            constexpr VoxelType Things[] = {ReinforcedMetal, GirderOrange, CoreSteel, PanelDark, LightPanel};
            const VoxelType type = Things[roll(0, 5)];
            Box(at, at + size, [&](int, int, int) { return type; });
        }
    }

    VoxelMeshJob Job(Int3 chunkMin)
    {
        return {.voxels = voxels.AsReader(),
                .heat = heat.AsReader(),
                .palette = palette,
                .dims = voxels.Dims(),
                .chunkMin = chunkMin,
                .outsideSolid = true,
                .ambientOcclusion = true,
                .greedy = true};
    }
};

Rooms& Level()
{
    // Built at the first call and then kept. Callers fetch it before their timed loop, so the
    // building is not measured.
    static Rooms rooms;
    return rooms;
}

/// One surface chunk after the other on one thread.
template <class Mesher> void MeshChunk(benchmark::State& state)
{
    Rooms& level = Level();
    size_t next = 0, quads = 0, bytes = 0;
    for (auto _ : state) {
        const VoxelMeshJob job = level.Job(level.surface[next++ % level.surface.size()]);
        Mesher mesher(job);
        const CellChunk chunk = mesher.Mesh();
        // Each quad has four vertices of its own.
        quads += chunk.vertices.size() / 4;
        bytes += chunk.vertices.size() * sizeof(CellVertex) + chunk.skin.size() * sizeof(CellLook);
    }
    // kAvgIterations divides the sum by the number of passes, which gives the mean per chunk.
    state.counters["bytes"] = benchmark::Counter(static_cast<double>(bytes), benchmark::Counter::kAvgIterations);
    state.counters["quads"] = benchmark::Counter(static_cast<double>(quads), benchmark::Counter::kAvgIterations);
}
BENCHMARK(MeshChunk<PlainMesher>);
BENCHMARK(MeshChunk<BitMesher>);

/// The cost of a drone that comes into sight for the first time after a change: near, and from afar.
void ShapeDrone(benchmark::State& state)
{
    const auto stamp = VoxelStampLoader::Load("Stamps/ulmec_t3_sentinel");
    const VoxelWorld& drone = VoxelStampLoader::CreateWorld(nullptr, "Drone", *stamp, Connectivity::None);
    std::vector<std::shared_ptr<const Engine::CellChunk>> chunks;
    const Int3 count = drone.Picture()->Chunks();
    // Counts x fastest, then y, then z. With 3 × 2 × 2 chunks, number 10 is chunk (1, 1, 1).
    for (int i = 0; i < count.x * count.y * count.z; ++i)
        chunks.push_back(drone.Picture()->Chunk({i % count.x, i / count.x % count.y, i / count.x / count.y}));
    // Joined once beforehand, so that the far shape is timed without the joining; argument 0 times
    // the joining itself.
    const auto whole = Engine::CellChunk::Join(chunks);
    std::shared_ptr<const Engine::CellChunk> made;
    for (auto _ : state)
        made = state.range(0) ? Engine::FarShape(*whole).Make() : Engine::CellChunk::Join(chunks);
    state.counters["corners"] = static_cast<double>(made->vertices.size());
}
BENCHMARK(ShapeDrone)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void MeshLevel(benchmark::State& state)
{
    Rooms& level = Level();
    // Chunks are independent: each job reads the shared level and its mesh is dropped.
    for (auto _ : state)
        Jobs::For(static_cast<int>(level.surface.size()), 8,
                  [&](int i) { benchmark::DoNotOptimize(level.Job(level.surface[i]).Execute()); });
    state.counters["chunks"] = static_cast<double>(level.surface.size());
}
BENCHMARK(MeshLevel)->Unit(benchmark::kMillisecond)->UseRealTime();

/// The whole level, from bare cells to meshes and colliders; then one crater.
void RebuildWorld(benchmark::State& state)
{
    const Rooms& level = Level();
    VoxelWorld& world = SceneObject::Create("Level").Add<VoxelWorld>();
    world.Init(level.voxels.Dims(), Connectivity::None, true, false, 0.25f, true);
    // The same settings as in Rooms::Job, so that the meshes match those of the other benchmarks.
    world.GreedyMeshing = world.AmbientOcclusion = true;
    const Int3 pages = level.voxels.Pages();
    std::vector<uint8_t> cells(VoxelStore::PageCells);
    for (int z = 0; z < pages.z; ++z)
        for (int y = 0; y < pages.y; ++y)
            for (int x = 0; x < pages.x; ++x) {
                const auto page = level.voxels.AsReader().CellsOf({x, y, z});
                // Each row is 16 cells along x, and the page's own strides lead to the next y and
                // z. Row 37 is y 5, z 2 and lands at cells 592 to 607.
                for (int row = 0; row < 256; ++row)
                    std::copy_n(page.first + row % 16 * page.row + row / 16 * page.layer, 16, cells.begin() + row * 16);
                world.SetPage({x, y, z}, cells, 0);
            }
    world.TrimStorage();
    for (auto _ : state) {
        // A rebuild handles only what is marked, so without this all passes after the first would
        // have nothing to do.
        world.MarkAllDirty();
        world.RebuildDirtyNow();
    }
    state.counters["chunks"] = world.Picture()->ChunksShown();
    state.counters["MB"] = static_cast<double>(world.StorageBytes()) / 1e6;
    // The object belongs to the scene and would otherwise outlive this function.
    world.Object().DestroyNow();
}
BENCHMARK(RebuildWorld)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
