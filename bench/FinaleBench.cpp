#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "game/finale/FusionCollapse.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/voxels/VoxelLightVolume.h"
#include "tests/FinaleHall.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

using namespace Korvane;
using Gameplay::FusionCollapse;

namespace {

/// What a pilot sees of it, and when: seconds after the last clamp is cut.
struct Shot {
    const char* name;
    float at;
    Vec3 from, to;
};
constexpr Vec3 Far{-52, 10, -34};
constexpr Shot Shots[] = {
    {"1-hangs", 1.4f, Far, {0, 85, 0}},    {"2-falls", 3.5f, Far, {0, 55, 0}}, {"3-strikes", 6.5f, Far, {0, 24, 0}},
    {"4-bursts", 11.5f, Far, {4, 10, 10}}, {"5-escape", 18, Far, {4, 10, 10}}, {"6-locks", 21, {-12, 7, -8}, {0, 4.5f, 0}},
};

/// The whole end of a fusion spire: what it takes of the main thread alone, or as a pilot has it, drawn at half resolution.
/// KORVANE_PICTURES=FOLDER keeps pictures.
void SpireComesDown(benchmark::State& state)
{
    const bool draw = state.range(0) != 0;
    const char* folder = draw ? std::getenv("KORVANE_PICTURES") : nullptr;
    std::vector<double> times;
    for (auto _ : state) {
        Play play(draw, 1.0f / 60, 1280, 720, folder ? 1 : 0.5f);
        SceneObject::Create("Effects").Add<FX::FxSystem>();
        SceneObject::Create("Debris Pool").Add<FX::VoxelDebrisPool>();
        FinaleHall hall(FinaleHall::Locks::Open, static_cast<int>(state.range(1)));
        auto& camera = SceneObject::Create("Eye").Add<Camera>();
        camera.main = camera.bloom = true;
        const auto look = [&](const Shot& shot) { camera.Pose().SetPose(shot.from, LookRotation(shot.to - shot.from)); };
        look(Shots[0]);
        play.Frames(60);
        hall.CutAll();
        float time = 0;
        for (const Shot& shot : Shots) {
            look(shot);
            for (; time < shot.at; time += 1.0f / 60) {
                const double began = Time::Real();
                play.Frame();
                times.push_back((Time::Real() - began) * 1000);
            }
            if (folder)
                App::Screenshot(fmt::format("{}/{}.png", folder, shot.name));
        }
    }
    std::ranges::sort(times);
    state.counters["median"] = times[times.size() / 2];
    state.counters["95%"] = times[times.size() * 95 / 100];
    state.counters["worst"] = times.back();
}

} // namespace

BENCHMARK(SpireComesDown)->Args({0, 1})->Args({1, 1})->Args({1, 2})->Args({1, 3})->Unit(benchmark::kMillisecond)->Iterations(1);
