#include "engine/core/Stage.h"

#include <benchmark/benchmark.h>

using namespace Engine;

namespace {

class Idle : public Component {};

class Busy : public Component {
public:
    int frames = 0;

private:
    void Update() override { ++frames; }
};

/// A frame's `Update` over many components of one class.
template <class T> void Updates(benchmark::State& state)
{
    SceneObject& root = SceneObject::Create("Many");
    for (int i = 0; i < state.range(0); ++i)
        SceneObject::Create("One", root).Add<T>();
    Stage& stage = Stage::The();
    stage.StartNewcomers();
    stage.Call(Phase::Update);
    stage.EndFrame();
    for (auto _ : state)
        stage.Call(Phase::Update);
    root.DestroyNow();
    stage.EndFrame();
}
BENCHMARK(Updates<Idle>)->Arg(10'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Updates<Busy>)->Arg(10'000)->Unit(benchmark::kMicrosecond);

void FindFirstOfAKind(benchmark::State& state)
{
    SceneObject& root = SceneObject::Create("Many");
    for (int i = 0; i < 10'000; ++i)
        SceneObject::Create("One", root).Add<Idle>();
    root.Add<Busy>();
    for (auto _ : state)
        benchmark::DoNotOptimize(FindFirst<Busy>());
    root.DestroyNow();
    Stage::The().EndFrame();
}
BENCHMARK(FindFirstOfAKind);

} // namespace
