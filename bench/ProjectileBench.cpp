#include "engine/render/Camera.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/weapons/BoltProjectile.h"
#include "game/weapons/LaserWeapon.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Weapons;

namespace {

/// The most bolts that four barrels of the best gun have in the air at once, under an open sky with 40 drones about.
/// Time is what all updates of a frame take.
void BoltsInFlight(benchmark::State& state)
{
    Play play;
    SceneObject& scene = SceneObject::Create("Sky");
    for (int i = 0; i < 40; ++i) {
        SceneObject& drone = SceneObject::Create("Drone", scene);
        drone.Pose().SetPosition({i % 8 * 20.0f, 200, i / 8 * 20.0f});
        drone.Add<Gameplay::VoxelDroneAI>();
    }
    BoltProfile profile = PlasmaOfLevel(Arsenal::MaxPlasma, FirstPlasma());
    std::vector<BoltProjectile*> bolts;
    for (int i = 0; i < state.range(0); ++i)
        bolts.push_back(&BoltProjectile::Create(scene, profile, LaserWeapon::HitMask));
    int frame = 0;
    for (auto _ : state) {
        if (frame++ % 300 == 0)
            for (BoltProjectile* bolt : bolts)
                bolt->Fire(Zero, Forward, 1, false, true, 1);
        play.Frame();
        state.SetIterationTime(App::LastFrame().update / 1000);
    }
}
BENCHMARK(BoltsInFlight)->Arg(240)->Iterations(1200)->UseManualTime()->Unit(benchmark::kMicrosecond);

} // namespace
