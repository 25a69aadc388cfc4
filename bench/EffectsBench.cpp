#include "engine/render/RenderWorld.h"
#include "game/fx/DroneDeathFx.h"
#include "game/fx/FxSystem.h"
#include "tests/Play.h"
#include "tests/RenderScene.h"

#include <benchmark/benchmark.h>

using namespace Engine;
using namespace Korvane::FX;

namespace {

/// The time of a picture while a blast burns five metres before the eye: none, a missile's, a drone's. The processor's
/// share is that of all threads, so it stays comparable on a busy machine.
void BlastInView(benchmark::State& state)
{
    Play play(true, 1.0f / 60, 1280, 720);
    RenderScene scene;
    scene.Box({0, 0, 10}, {30, 20, 1}, {0.3f, 0.3f, 0.3f, 1});
    SceneObject::Create("Effects").Add<FxSystem>();
    play.Frames(60); // until the shaders are compiled
    int frame = 0;
    for (auto _ : state) {
        if (state.range(0) == 1 && frame % 30 == 0)
            FxSystem::Explosion({0, 0, 5}, 1, {1, 0.6f, 0.25f, 1});
        if (state.range(0) == 2 && frame % 30 == 0)
            DroneDeathFx::Play({0, 0, 5}, 1.5f, NoTurn);
        play.Frame();
        const RenderWorld::Statistics& last = RenderWorld::The().LastStatistics();
        state.SetIterationTime((last.draw + last.finish) / 1000);
        ++frame;
    }
}

} // namespace

BENCHMARK(BlastInView)
    ->Arg(0)
    ->Arg(1)
    ->Arg(2)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseManualTime()
    ->Iterations(120);
