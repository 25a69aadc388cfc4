#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderWorld.h"
#include "game/finale/FusionCoreSever.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScanTarget.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <ctime>

using namespace Korvane;

namespace {

/// The phases of the fall as the pilot sees them, and the second at which each ends, counted from the last clamp's cut.
struct Act {
    const char* name;
    float end;
    Vec3 to;
};
constexpr Act Acts[] = {{"1-hangs", 1.4f, {0, 95, 0}},    {"2-falls", 3.2f, {0, 70, 0}},  {"3-dives", 4.6f, {0, 45, 0}},
                        {"4-strikes", 6.4f, {0, 30, 0}},  {"5-breaks", 7.6f, {0, 26, 0}}, {"6-bursts", 9.5f, {0, 20, 0}},
                        {"7-settles", 11.5f, {0, 20, 0}}, {"8-burns", 16, {0, 20, 0}}};
constexpr Vec3 Floor{-52, 10, -34}, Entry{0, 42, -80}, Clamp{20, 158, -22};

void CutClamp(const Gameplay::ScanTarget& clamp)
{
    auto* spire = Gameplay::FusionCoreSever::Current->Object().Get<Voxels::VoxelWorld>();
    spire->CarveSphere(clamp.Position(), 4.2f, {.hardnessCap = 1});
}

struct Measured {
    float all, game, busy; ///< milliseconds: the whole frame, the game's thread, all processors together
    RenderWorld::Statistics picture;
};

/// A line of the table that shows which phase of the fall is slow, and why.
void Print(const char* name, std::vector<Measured> frames)
{
    std::ranges::sort(frames, {}, &Measured::all);
    float busy = 0;
    for (const Measured& frame : frames)
        busy += frame.busy / static_cast<float>(frames.size());
    const auto print = [](const Measured& of) {
        return fmt::format("{:5.1f} ms (game {:4.1f}, {:4} draws, {:3}k vertices)", of.all, of.game, of.picture.draws,
                           of.picture.vertices / 1000);
    };
    fmt::print("{:10} median {}, worst {}, processors {:.0f} ms\n", name, print(frames[frames.size() / 2]), print(frames.back()),
               busy);
}

/// The end of a fusion vault as it is played, at half resolution: from the floor (1), from the entry (2) or from where the last
/// clamp was cut (3); 0 is the main thread alone. The second argument is the vault's variant. KORVANE_PICTURES=FOLDER keeps
/// pictures.
void SpireComesDown(benchmark::State& state)
{
    const bool draw = state.range(0) != 0;
    const char* folder = draw ? std::getenv("KORVANE_PICTURES") : nullptr;
    const float step = folder ? 0.1f : draw ? 0 : 1.0f / 30; // 0: the real clock's; pictures need no smooth flight
    const Vec3 from = state.range(0) == 3 ? Clamp : state.range(0) == 2 ? Entry : Floor;
    std::vector<Measured> frames;
    for (auto _ : state) {
        Play play(draw, step, 1280, 720, folder ? 1 : 0.5f);
        const auto frame = [&] {
            const double began = Time::Real();
            const std::clock_t busy = std::clock();
            play.Frame();
            const App::FrameTimes& game = App::LastFrame();
            frames.push_back({static_cast<float>(Time::Real() - began) * 1000, game.Total() - game.submit,
                              static_cast<float>(std::clock() - busy) * 1000 / CLOCKS_PER_SEC,
                              RenderWorld::The().LastStatistics()});
        };
        const int loaded = Scenes::Loaded.Add([&](const std::string&) {
            FindFirst<Sandbox::SandboxBootstrap>()->order.variant = static_cast<int>(state.range(1));
        });
        Scenes::Load("AncientFusionVault");
        play.Frames(3);
        Scenes::Loaded.Remove(loaded);
        FindFirst<Gameplay::PlayerVitals>()->Object().SetActive(false);
        auto& camera = SceneObject::Create("Eye").Add<Camera>();
        camera.main = camera.bloom = true;
        camera.Pose().SetPose(from, LookRotation(Acts[0].to - from));
        const auto until = [&, began = Time::Now()](float seconds) {
            while (Time::Now() < began + seconds)
                frame();
        };
        until(1);
        frames.clear();
        until(2);
        Print("0-stands", std::exchange(frames, {}));

        std::vector<Gameplay::ScanTarget*> clamps;
        for (const Ref<Gameplay::ScanTarget>& target : Gameplay::ScanTarget::All)
            if (target && target->label == "ANCHOR CLAMP")
                clamps.push_back(target.Get());
        double cut = 0;
        for (Gameplay::ScanTarget* clamp : clamps) {
            play.Frame();
            cut = Time::Real();
            CutClamp(*clamp);
        }
        const float fallsAt = Time::Now();
        play.Frame();
        state.counters["last clamp"] = (Time::Real() - cut) * 1000;
        for (const Act& act : Acts) {
            const size_t first = frames.size();
            camera.Pose().SetPose(from, LookRotation(act.to - from));
            while (Time::Now() < fallsAt + act.end)
                frame();
            Print(act.name, {frames.begin() + static_cast<std::ptrdiff_t>(first), frames.end()});
            if (folder)
                App::Screenshot(fmt::format("{}/{}.png", folder, act.name));
        }
    }
    Print("all of it", frames);
    std::ranges::sort(frames, {}, &Measured::all);
    state.counters["median"] = frames[frames.size() / 2].all;
    state.counters["95%"] = frames[frames.size() * 95 / 100].all;
    state.counters["worst"] = frames.back().all;
}

} // namespace

BENCHMARK(SpireComesDown)
    ->Args({0, 1})
    ->Args({1, 1})
    ->Args({1, 2})
    ->Args({1, 3})
    ->Args({2, 1})
    ->Args({3, 1})
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
