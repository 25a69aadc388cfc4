#include "bench/models/Swarm.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderWorld.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/run/CampaignRunState.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <ctime>

// Whole frames in the largest halls and in swarms and rubble, as a player has them: game and picture side by
// side, the scene at half resolution. KORVANE_SCALE=1 measures at all of it, KORVANE_PICTURES=FOLDER keeps a picture of each.
namespace {

using namespace Engine;

float Scale()
{
    const char* text = std::getenv("KORVANE_SCALE");
    return text ? std::clamp(static_cast<float>(std::atof(text)), 0.1f, 1.0f) : 0.5f;
}

void Look(Vec3 from, Quat turn)
{
    Surroundings& around = Scenes::Around(); // of halls; a little lighter, so that the pictures can be compared
    around.sky = {0.1f, 0.11f, 0.14f, 1};
    around.horizon = {0.07f, 0.08f, 0.1f, 1};
    around.ground = {0.05f, 0.05f, 0.06f, 1};
    SceneObject& eye = SceneObject::Create("Eye");
    eye.Pose().SetPose(from, turn);
    auto& camera = eye.Add<Camera>();
    camera.main = camera.bloom = true;
}

/// `settle`: frames until the walls are found, lamps are placed and all shaders are compiled.
void Measure(benchmark::State& state, Play& play, const char* name, int settle = 150)
{
    play.Frames(settle);
    std::vector<double> times;
    const std::clock_t began = std::clock();
    for (auto _ : state) {
        const double frame = Time::Real();
        play.Frame();
        times.push_back(Time::Real() - frame);
        state.SetIterationTime(times.back());
    }
    const double processor = 1000.0 * static_cast<double>(std::clock() - began) / CLOCKS_PER_SEC;
    if (const char* folder = std::getenv("KORVANE_PICTURES"))
        App::Screenshot(fmt::format("{}/{}.png", folder, name));
    std::sort(times.begin(), times.end());
    const auto& picture = RenderWorld::The().LastStatistics();
    state.counters["calm"] = times[times.size() / 10] * 1000; // the machine's speed while nothing else runs
    state.counters["median"] = times[times.size() / 2] * 1000;
    state.counters["cpu"] = processor / static_cast<double>(times.size()); // of all cores; other programs hardly change it
    state.counters["95%"] = times[times.size() * 95 / 100] * 1000;
    state.counters["worst"] = times.back() * 1000;
    state.counters["draws"] = picture.draws;
    state.counters["vertices"] = picture.vertices;
}

void GreatHall(benchmark::State& state)
{
    Play play(true, 1.0f / 60, 1280, 720, Scale());
    Korvane::Gameplay::CampaignRunState::Ensure().runSeed = 7;
    Look({5, 5, 95}, Euler(-5, 45, 0)); // from its wall, past machines and drones
    SceneObject::Create("Level").Add<Korvane::Sandbox::SandboxBootstrap>().layout = Korvane::Levels::Layout::CampaignFacility;
    Measure(state, play, "hall");
}

void VaultHall(benchmark::State& state)
{
    static constexpr struct {
        const char* name;
        Vec3 from;
        float pitch, yaw;
    } Views[]{{"entry", {0, 40, -80}, 8, 0}, {"floor", {0, 8, -62}, -20, 0}, {"top", {20, 130, -40}, 40, -25}};
    const auto& view = Views[state.range(1)];
    const auto hall = static_cast<int>(state.range(0));
    Play play(true, 1.0f / 60, 1280, 720, Scale());
    Look(view.from, Euler(view.pitch, view.yaw, 0));
    auto& level = SceneObject::Create("Level").Add<Korvane::Sandbox::SandboxBootstrap>();
    level.layout = Korvane::Levels::Layout::AncientFusionVault;
    level.order.variant = hall;
    Measure(state, play, fmt::format("vault{}-{}", hall, view.name).c_str());
}

void Drones(benchmark::State& state)
{
    Play play(true, 1.0f / 60, 1280, 720, Scale());
    const TestHall level;
    const TestHall::View& view = level.hallViews[0];
    Look(view.eye, LookRotation(view.target - view.eye));
    play.Frame();
    Swarm::AddDrones(SceneObject::Create("Drones"), view, static_cast<int>(state.range(0)));
    Measure(state, play, fmt::format("drones{}", state.range(0)).c_str());
}

void FallingRubble(benchmark::State& state)
{
    Play play(true, 1.0f / 60, 1280, 720, Scale());
    const TestHall level;
    Look(Swarm::Heap + Vec3{-14, 9, -14}, LookRotation(Vec3{14, -7, 14}));
    play.Frames(150);
    Swarm::DropRubble(SceneObject::Create("Rubble"), static_cast<int>(state.range(0)));
    Measure(state, play, fmt::format("rubble{}", state.range(0)).c_str(), 0);
}

} // namespace

BENCHMARK(GreatHall)->UseManualTime()->Iterations(150)->Unit(benchmark::kMillisecond);
BENCHMARK(VaultHall)->ArgsProduct({{1, 2, 3}, {0, 1, 2}})->UseManualTime()->Iterations(150)->Unit(benchmark::kMillisecond);
BENCHMARK(Drones)->Arg(0)->Arg(15)->Arg(80)->UseManualTime()->Iterations(150)->Unit(benchmark::kMillisecond);
BENCHMARK(FallingRubble)->Arg(150)->Arg(300)->UseManualTime()->Iterations(300)->Unit(benchmark::kMillisecond);
