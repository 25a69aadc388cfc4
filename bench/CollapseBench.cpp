#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/collapse/BigCollapse.h"
#include "game/collapse/StagedCollapse.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/run/LevelScars.h"
#include "tests/FallingHall.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

#include <thread>

using namespace Korvane;
using namespace Korvane::Gameplay;
using Voxels::VoxelWorld;

namespace {

/// Enters a level that has so many scars; compare with none.
void EnterScarredLevel(benchmark::State& state)
{
    Play play;
    for (auto _ : state) {
        state.PauseTiming();
        auto hall = std::make_unique<FallingHall>(false);
        hall->LayBridge(18, 0);
        hall->RaiseTower({8, 0, -12}, {40, 120, 40});
        LevelScars::Kept scars;
        LevelScars::Begin(scars, hall->root);
        Random dice(3);
        while (LevelScars::Count() < state.range(0)) // a pilot who fires at everything, for hours
            if (const Hit hit = Physics::Ray({0, 12, 0}, dice.OnUnitSphere(), 80))
                VoxelWorld::CarveAll(hit.point, dice.Range(0.35f, 1.2f), {.coarseFloor = true});
        hall->root.DestroyNow();
        hall = std::make_unique<FallingHall>(false);
        hall->LayBridge(18, 0);
        hall->RaiseTower({8, 0, -12}, {40, 120, 40});
        state.ResumeTiming();
        LevelScars::Begin(scars, hall->root);
        state.PauseTiming();
        hall->root.DestroyNow();
        state.ResumeTiming();
    }
}

/// How much of the main thread a frame takes while something comes down, without drawing.
template <class Fell> void Watch(benchmark::State& state, void (*begin)(FallingHall&), Fell&& fell)
{
    double slowest = 0, sum = 0;
    int frames = 0, over = 0;
    for (auto _ : state) {
        Play play;
        SceneObject::Create("Effects").Add<FX::FxSystem>();
        SceneObject::Create("Debris Pool").Add<FX::VoxelDebrisPool>();
        FallingHall hall;
        play.Frames(5);
        begin(hall);
        play.Frame();
        // A running game's frames would give the planning thread that time.
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        for (int i = 0; i < 64 * 12 && !fell(); ++i) {
            const double began = Time::Real();
            play.Frame();
            const double took = (Time::Real() - began) * 1000;
            slowest = std::max(slowest, took);
            sum += took;
            over += took > 5;
            ++frames;
        }
    }
    state.counters["slowest ms"] = slowest;
    state.counters["mean ms"] = sum / frames;
    state.counters["over 5 ms"] = static_cast<double>(over) / static_cast<double>(state.iterations());
}

void ServerCoreComesDown(benchmark::State& state)
{
    const auto begin = [](FallingHall& hall) {
        ReactorCore& core = hall.HangServerCore();
        core.Detonate(core.Center());
    };
    Watch(state, begin, [] { return StagedCollapse::Current->Done; });
}

void LargeBridgeComesDown(benchmark::State& state)
{
    const auto begin = [](FallingHall& hall) {
        VoxelWorld& bridge = hall.LayBridge(20, 0, {160, 64, 64});
        for (const float end : {-15.0f, 15.0f})
            bridge.CarveSphere({end, 26, 0}, 14, {});
    };
    Watch(state, begin, [] { return !CollapseBudget::IsHeavyCollapseActive(); });
}

} // namespace

BENCHMARK(EnterScarredLevel)->Arg(0)->Arg(1000)->Arg(LevelScars::Most)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(ServerCoreComesDown)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(LargeBridgeComesDown)->Unit(benchmark::kMillisecond)->Iterations(3);
