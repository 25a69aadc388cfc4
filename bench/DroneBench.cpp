#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/SweptBody.h"
#include "game/pilot/PlayerVitals.h"
#include "tests/Play.h"
#include "tests/TestHall.h"
#include "tests/VoxelScene.h"

#include <benchmark/benchmark.h>

using namespace Engine;
using namespace Korvane::Gameplay;

namespace {

/// Runs before and after all drones of a step, being the first and the last to be created.
class Watch : public Component {
public:
    static inline double began = 0, spent = 0;
    bool first = false;

protected:
    void FixedUpdate() override
    {
        if (first)
            began = Time::Real();
        else
            spent += Time::Real() - began;
    }
};

/// The thinking of all drones in a hall with 600 objects, per step, while they hunt a pilot who flies about.
void DronesThink(benchmark::State& state)
{
    Play play;
    const TestHall level;
    Random dice(5);
    for (int i = 0; i < 600; ++i)
        SolidBox(Int3{6}).Pose().SetPosition(Vec3{12 + i % 20 * 4, 14, 116 + i / 20 * 2.1f});
    SceneObject::Create("Begin").Add<Watch>().first = true;
    const Vec3 corner{10, 16, 114}, room{80, 18, 66};
    const auto place = [&] {
        return Korvane::Voxels::VoxelWorld::EnsureOpenAir(corner + room * Vec3{dice.Value(), dice.Value(), dice.Value()}, 2, 12);
    };
    SceneObject& craft = SceneObject::Create("Craft");
    craft.SetLayer(Korvane::KorvaneLayers::Player);
    craft.Add<SweptBody>().gravity = false;
    auto& pilot = craft.Add<PlayerVitals>();
    for (int i = 0; i < state.range(0); ++i) {
        VoxelDroneAI& drone = DroneAt(place());
        drone.Object().Add<LooseBody>().SetKinematic(true);
        drone.style = static_cast<VoxelDroneAI::CombatStyle>(i % 4);
        drone.detectRange = 60, drone.loseRange = 110, drone.fireRange = 50, drone.maxSpeed = 9;
    }
    SceneObject::Create("End").Add<Watch>();
    play.Seconds(2);

    float time = 0;
    for (auto _ : state) {
        time += Time::FixedStep;
        craft.Pose().SetPosition(
            corner + room * (Vec3{std::sin(time * 0.2f), std::sin(time * 0.13f), std::cos(time * 0.2f)} * 0.4f + 0.5f));
        pilot.SetVitals(270, 100);
        Watch::spent = 0;
        play.Frame();
        state.SetIterationTime(Watch::spent);
    }
    state.counters["fight"] = static_cast<double>(
        std::ranges::count_if(VoxelDroneAI::Active, [](auto& drone) { return drone->Current() == VoxelDroneAI::State::Combat; }));
}
BENCHMARK(DronesThink)->Arg(20)->Arg(80)->Iterations(1000)->UseManualTime()->Unit(benchmark::kMicrosecond);

} // namespace
