#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/physics/CellCollider.h"
#include "game/caves/TunnelBuilder.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/sectors/SectorManager.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// From the key press to the first picture of a cave: one of usual size, and the largest.
void EnterCave(benchmark::State& state)
{
    Play play;
    const int loaded = Scenes::Loaded.Add(
        [&](const std::string&) { FindFirst<Sandbox::SandboxBootstrap>()->order.seed = static_cast<int>(state.range(0)); });
    for (auto _ : state) {
        Scenes::Load("TunnelPrototype");
        play.Frames(3);
    }
    const Int3 cells = Sandbox::TunnelBuilder::Last.dims;
    state.counters["cells"] = static_cast<double>(cells.x) * cells.y * cells.z;
    state.counters["MB"] = static_cast<double>(FindFirst<VoxelWorld>()->StorageBytes()) / 1e6;
    Scenes::Loaded.Remove(loaded);
}

/// The wait for the next drone after a loss.
void ReturnToFacility(benchmark::State& state)
{
    Play play;
    const auto enter = [&] {
        Scenes::Load("CampaignFacility");
        play.Frames(3);
    };
    enter();
    for (auto _ : state)
        enter();
}

/// How long the game halts as a pilot nears the tunnels around a fusion vault, one after the other.
void BranchWakes(benchmark::State& state)
{
    Play play(true, 1.0f / 60, 1280, 720, 0.5f);
    std::vector<float> halts;
    for (auto _ : state) {
        Scenes::Load("AncientFusionVault");
        play.Frames(10);
        auto& regions = *FindFirst<Sandbox::SectorManager>();
        for (const auto& region : regions.Sectors()) {
            if (region->awake)
                continue;
            const double began = Time::Real();
            regions.WakeSector(region.get());
            const double woken = Time::Real();
            play.Frame();
            const App::FrameTimes& frame = App::LastFrame();
            halts.push_back(static_cast<float>(woken - began) * 1000 + frame.Total() - frame.submit);
            play.Frames(5);
        }
    }
    std::ranges::sort(halts);
    state.counters["median"] = halts[halts.size() / 2];
    state.counters["worst"] = halts.back();
}

/// 170 million cells of rock in which a hundred missiles went off: cells, heat and collider.
void HugeWorld(benchmark::State& state)
{
    Play play;
    const std::vector<uint8_t> rock(VoxelStore::PageCells, static_cast<uint8_t>(VoxelType::DarkRock));
    for (auto _ : state) {
        VoxelWorld& world = SceneObject::Create("Rock").Add<VoxelWorld>();
        world.Init({640, 416, 640}, Connectivity::None, true, false, 0.25f, true);
        for (int page = 0; page < 40 * 26 * 40; ++page)
            world.SetPages(page, 1, rock, 0);
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        for (int i = 0; i < 100; ++i)
            world.CarveSphere(Vec3{20 + i, 50, 20 + i}, 2.2f, {});
        world.RebuildDirtyNow();
        state.counters["MB"] =
            static_cast<double>(world.StorageBytes() + world.Object().Get<CellCollider>()->Grid().Bytes()) / 1e6;
        world.Object().DestroyNow();
    }
}

/// The same rock and air, filled by a builder that visits every chunk.
void FillHugeWorld(benchmark::State& state)
{
    Play play;
    VoxelWorld& world = SceneObject::Create("Rock").Add<VoxelWorld>();
    for (auto _ : state) {
        world.Init({640, 416, 640}, Connectivity::None, true, false, 0.25f, true);
        world.Fill([](ChunkCells& chunk) {
            chunk.Box(chunk.min, chunk.end, VoxelType::DarkRock);
            chunk.Box({100, 200, 100}, {500, 250, 500}, VoxelType::Air);
        });
    }
}

/// A blast as large as the whole level: whatever asks for one, the game must not freeze.
void BlowUpHugeWorld(benchmark::State& state)
{
    Play play;
    VoxelWorld& world = SceneObject::Create("Rock").Add<VoxelWorld>();
    for (auto _ : state) {
        state.PauseTiming();
        world.Init({640, 416, 640}, Connectivity::None, true, false, 0.25f, true);
        world.Fill([](ChunkCells& chunk) { chunk.Box(chunk.min, chunk.end, VoxelType::DarkRock); });
        state.ResumeTiming();
        VoxelWorld::CarveAll({80, 50, 80}, 1e6f, {});
    }
}

} // namespace

// Seeds of the median cave and of the largest among a thousand.
BENCHMARK(EnterCave)->Arg(207)->Arg(926)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(BranchWakes)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(ReturnToFacility)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations(5);
BENCHMARK(FillHugeWorld)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(BlowUpHugeWorld)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(HugeWorld)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
