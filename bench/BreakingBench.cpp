#include "engine/core/Time.h"
#include "engine/physics/PhysicsWorld.h"
#include "game/audio/KorvaneAudio.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// A block on a thin leg that is shot through: measures the frame of the shot and the first step of the fall. Both halt
/// the game, so neither may take long.
void BlockBreaksOff(benchmark::State& state)
{
    const int edge = static_cast<int>(state.range(0)), leg = 4;
    Play play;
    KorvaneAudio::Clip(SoundId::Collapse); // the first sound of all reads the whole sound file
    double breaking = 0, falling = 0, worst = 0;
    for (auto _ : state) {
        SceneObject& object = SceneObject::Create("Block on a leg");
        VoxelWorld::FragmentParent = object;
        auto& world = object.Add<VoxelWorld>();
        world.Init({edge + 8, edge + leg + 1, edge + 8}, Connectivity::Ground);
        world.AmbientOcclusion = world.GreedyMeshing = true;
        std::vector<Int3> cut;
        for (int z = 0; z < world.Dims.z; ++z)
            for (int y = 0; y < world.Dims.y; ++y)
                for (int x = 0; x < world.Dims.x; ++x) {
                    const Int3 in = Int3{x, y, z} - Int3{4, leg, 4};
                    const bool block = in.y > 0 && std::min(in.x, in.z) >= 0 && std::max(in.x, in.z) < edge;
                    const bool stands = y <= leg && x / 4 == world.Dims.x / 8 && z / 4 == world.Dims.z / 8;
                    if (!block && !stands && y > 0)
                        continue;
                    world.SetRaw(x, y, z, x / 3 % 2 ? VoxelType::Concrete : VoxelType::CoreSteel);
                    if (stands && y == 2)
                        cut.push_back({x, y, z});
                }
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        world.CheckSupport(true);
        play.Frame();

        const double began = Time::Real();
        world.RemoveCells(cut);
        world.CheckSupport(true);
        VoxelWorld::FlushAllDirtyNow();
        const double broken = Time::Real();
        PhysicsWorld::The().Step(Time::FixedStep);
        const double fell = Time::Real();
        state.SetIterationTime(fell - began);
        breaking += broken - began;
        falling += fell - broken;
        worst = std::max({worst, broken - began, fell - broken});
        object.DestroyNow();
    }
    state.counters["break_ms"] = breaking * 1000 / static_cast<double>(state.iterations());
    state.counters["step_ms"] = falling * 1000 / static_cast<double>(state.iterations());
    state.counters["worst_ms"] = worst * 1000;
}

} // namespace

BENCHMARK(BlockBreaksOff)
    ->Arg(16)
    ->Arg(40)
    ->Arg(64)
    ->Arg(100)
    ->Arg(160)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(12);
