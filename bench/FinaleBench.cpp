#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "game/finale/FusionCoreSever.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScanTarget.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

using namespace Korvane;

namespace {

/// What a pilot sees of it, and when: seconds after the last clamp is cut.
struct Shot {
    const char* name;
    float at;
    Vec3 to;
};
constexpr Vec3 From{-52, 10, -34};
constexpr Shot Shots[] = {{"1-hangs", 1.4f, {0, 95, 0}},    {"2-falls", 3.2f, {0, 70, 0}},  {"3-dives", 4.6f, {0, 45, 0}},
                          {"4-strikes", 6.4f, {0, 30, 0}},  {"5-breaks", 7.6f, {0, 26, 0}}, {"6-bursts", 9.5f, {0, 20, 0}},
                          {"7-settles", 11.5f, {0, 20, 0}}, {"8-burns", 16, {0, 20, 0}}};

void CutClamp(const Gameplay::ScanTarget& clamp)
{
    const Voxels::CarveScope scope;
    Voxels::VoxelWorld::HardnessCap = 1;
    Gameplay::FusionCoreSever::Current->Object().Get<Voxels::VoxelWorld>()->CarveSphere(clamp.Position(), 4.2f);
}

/// The end of a fusion vault, of the main thread alone or drawn at half resolution. The second argument is the vault's variant.
/// KORVANE_PICTURES=FOLDER keeps pictures.
void SpireComesDown(benchmark::State& state)
{
    const bool draw = state.range(0) != 0;
    const char* folder = draw ? std::getenv("KORVANE_PICTURES") : nullptr;
    const float step = folder ? 0.1f : 1.0f / 60; // pictures need no smooth flight
    std::vector<double> times;
    const auto frame = [&](Play& play) {
        const double began = Time::Real();
        play.Frame();
        times.push_back((Time::Real() - began) * 1000);
    };
    for (auto _ : state) {
        Play play(draw, step, 1280, 720, folder ? 1 : 0.5f);
        const int loaded = Scenes::Loaded.Add([&](const std::string&) {
            FindFirst<Sandbox::SandboxBootstrap>()->order.variant = static_cast<int>(state.range(1));
        });
        Scenes::Load("AncientFusionVault");
        play.Frames(3);
        Scenes::Loaded.Remove(loaded);
        FindFirst<Gameplay::PlayerVitals>()->Object().SetActive(false);
        auto& camera = SceneObject::Create("Eye").Add<Camera>();
        camera.main = camera.bloom = true;
        camera.Pose().SetPose(From, LookRotation(Shots[0].to - From));
        play.Seconds(1);

        std::vector<Gameplay::ScanTarget*> clamps;
        for (const Ref<Gameplay::ScanTarget>& target : Gameplay::ScanTarget::All)
            if (target && target->label == "ANCHOR CLAMP")
                clamps.push_back(target.Get());
        for (Gameplay::ScanTarget* clamp : clamps) {
            play.Frame();
            const double began = Time::Real();
            CutClamp(*clamp);
            state.counters["cut"] = (Time::Real() - began) * 1000;
        }
        frame(play);
        state.counters["after cut"] = times.back();
        float time = 0;
        for (const Shot& shot : Shots) {
            camera.Pose().SetPose(From, LookRotation(shot.to - From));
            for (; time < shot.at; time += step)
                frame(play);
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
