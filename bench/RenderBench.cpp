/*
 * Times particles on their own and whole rendered pictures. Sparks keeps a particle system full
 * inside a hall of cells and times only the late update, with or without collisions. WholePicture
 * renders complete frames, empty or crowded with boxes, beams, lamps and particles, and takes its
 * time from the renderer's own statistics instead of the benchmark's clock.
 */
#include "engine/core/Clock.h"
#include "engine/core/Random.h"
#include "engine/core/Stage.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/RenderWorld.h"
#include "game/fx/KorvaneMaterials.h"
#include "tests/Cells.h"
#include "tests/Play.h"
#include "tests/RenderScene.h"

#include <benchmark/benchmark.h>

using namespace Engine;

namespace {

/// A hall of cells, 32 m square and 16 m high, with pillars.
void BuildHall()
{
    MakeCells(SceneObject::Create("Hall"), {128, 64, 128}, 0.25f, [](Int3 cell) {
        const Int3 chunk = cell >> 4, in = cell & 15;
        // The hall is 8 chunks square, and chunks 1, 4 and 7 each way hold a pillar: nine in all,
        // each 4 cells or 1 m thick.
        const bool pillar = chunk.x % 3 == 1 && chunk.z % 3 == 1 && in.x > 5 && in.x < 10 && in.z > 5 && in.z < 10;
        return pillar || cell.y < 4 || cell.y > 60 || std::min(cell.x, cell.z) < 2 || std::max(cell.x, cell.z) > 125;
    });
}

/// Four thousand sparks that fly through it.
void Sparks(benchmark::State& state)
{
    Play play;
    BuildHall();
    auto& sparks = SceneObject::Create("Sparks").Add<ParticleSystem>();
    sparks.most = 4000;
    sparks.gravity = 1;
    sparks.collides = state.range(0) != 0;
    Random& dice = EffectRandom();
    play.Frame();
    for (auto _ : state) {
        // Some sparks die in each pass, as they live 0.3 to 1.2 s. They are replaced off the
        // clock, so that each timed update starts with 4,000.
        state.PauseTiming();
        while (sparks.Alive() < 4000)
            sparks.Emit({.position = Vec3{16, 5, 16} + dice.InUnitSphere() * 2.0f,
                         .velocity = dice.InUnitSphere() * 20.0f,
                         .life = dice.Range(0.3f, 1.2f)});
        // No frame is played in this loop, so time must be moved on by hand, or the sparks would
        // stand still.
        Clock::The().Advance(1.0f / 60);
        state.ResumeTiming();
        Stage::The().Call(Phase::LateUpdate);
    }
}

/// The time of a picture of 1280 × 720 on OpenGL's thread: the empty chain of passes, or a fight in full swing. The CPU's
/// share is that of all threads, so it stays comparable on a busy machine.
void WholePicture(benchmark::State& state)
{
    Play play(true, 1.0f / 60, 1280, 720);
    RenderScene scene;
    Random& dice = EffectRandom();
    const auto around = [&](float reach) { return Vec3{0, 0, 12} + dice.InUnitSphere() * reach; };
    if (state.range(0)) {
        for (int i = 0; i < 480; ++i)
            scene.Box(around(6), Vec3{0.25f}, {1, 0.5f, 0.2f, 1});
        for (int i = 0; i < 300; ++i)
            scene.Beam(around(8), around(8), 0.05f, {0.2f, 0.8f, 1, 1});
        for (int i = 0; i < 20; ++i)
            scene.Lamp(around(8), {1, 0.8f, 0.6f, 1}, 5, 10);
        auto& sparks = SceneObject::Create("Sparks").Add<ParticleSystem>();
        sparks.material = Material::Create("Korvane/HDRParticle", "Sparks");
        sparks.most = 4000;
        sparks.stretch = 0.035f;
        auto& smoke = SceneObject::Create("Smoke").Add<ParticleSystem>();
        smoke.material = Korvane::FX::KorvaneMaterials::Smoke();
        // Lives of a million seconds outlast the run, so no picture has fewer particles than
        // another.
        for (int i = 0; i < 4000; ++i)
            sparks.Emit({.position = around(8), .velocity = dice.InUnitSphere() * 0.5f, .size = 0.05f, .life = 1e6f});
        for (int i = 0; i < 60; ++i)
            smoke.Emit({.position = around(5), .size = 2, .life = 1e6f});
    }
    play.Frames(3);
    for (auto _ : state) {
        play.Frame();
        const RenderWorld::Statistics& last = RenderWorld::The().LastStatistics();
        // The statistics are in milliseconds, the benchmark wants seconds.
        state.SetIterationTime((last.draw + last.finish) / 1000);
    }
    // Taken from the last picture alone, not a mean, and not part of the time above.
    state.counters["describe"] = RenderWorld::The().LastStatistics().describe;
    state.counters["draws"] = RenderWorld::The().LastStatistics().draws;
}

} // namespace

BENCHMARK(WholePicture)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseManualTime()->Iterations(100);
BENCHMARK(Sparks)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond)->UseRealTime();
