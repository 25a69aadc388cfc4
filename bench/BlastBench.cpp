#include "engine/render/Camera.h"
#include "game/blast/Blast.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/voxels/VoxelWorld.h"
#include "game/weapons/WeaponProfiles.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Voxels;
using namespace Korvane::Weapons;

namespace {

/// A running game with a wall of rock 40 m wide, and all the effects of a hit. Each shot hits a fresh place.
class FiringRange {
public:
    FiringRange()
    {
        SceneObject::Create("Effects").Add<FX::FxSystem>();
        SceneObject::Create("Debris").Add<FX::VoxelDebrisPool>();
        SceneObject& eye = SceneObject::Create("Eye");
        eye.Pose().SetPosition({20, 10, -12});
        eye.Add<Camera>().main = true;
        BuildWall();
    }

    Vec3 NextTarget()
    {
        constexpr int Across = 6, Up = 3;
        if (shots == Across * Up) {
            shots = 0;
            wall->Object().DestroyNow();
            BuildWall();
        }
        const int at = shots++;
        return {4 + at % Across * 6.0f, 4 + at / Across * 6.0f, 0};
    }
    /// Waits until the last shot's sparks and debris have gone.
    void Settle() { play.Seconds(6.1f); }

private:
    void BuildWall()
    {
        constexpr Int3 Cells{160, 80, 32};
        wall = SceneObject::Create("Wall").Add<VoxelWorld>();
        wall->Init(Cells, Connectivity::Ground);
        std::ranges::fill(wall->VoxelData(), static_cast<uint8_t>(VoxelType::DarkRock));
        wall->AmbientOcclusion = wall->GreedyMeshing = true;
        wall->MarkAllDirty();
        wall->RebuildDirtyNow();
    }

    Play play;
    Ref<VoxelWorld> wall;
    int shots = 0;
};

/// From the hit until its crater can be seen and flown into: carve, debris, push, flashes, sparks, smoke, new meshes.
template <class Hit> void Shoot(benchmark::State& state, Hit&& hit)
{
    FiringRange range;
    int64_t removed = 0;
    for (auto _ : state) {
        state.PauseTiming();
        const Vec3 at = range.NextTarget();
        range.Settle();
        state.ResumeTiming();
        removed += hit(at);
        VoxelWorld::FlushAllDirtyNow();
    }
    state.counters["cells"] = static_cast<double>(removed) / static_cast<double>(state.iterations());
}

void BoltHit(benchmark::State& state)
{
    const BoltProfile bolt = PlasmaOfLevel(static_cast<int>(state.range(0)), FirstPlasma());
    Shoot(state, [&](Vec3 at) { return Blast::PlasmaHit(at, Back, bolt.craterRadius, bolt.debris, 1, {}); });
}

void MissileHit(benchmark::State& state)
{
    const MissileProfile missile = MissileOfType(static_cast<MissileType>(state.range(0)), {});
    Shoot(state, [&](Vec3 at) { return Blast::MissileHit(at, Back, Forward, missile, {}); });
}

void RailShot(benchmark::State& state)
{
    Shoot(state, [](Vec3 at) {
        Vec3 end;
        return Blast::Rail(at + Back * 10.0f, Forward, end, {});
    });
}

void BeamTick(benchmark::State& state)
{
    Shoot(state, [](Vec3 at) { return Blast::Bore(at + Back * 10.0f, Forward, {18, 4, 0.65f, 4}, {}).carved; });
}

} // namespace

BENCHMARK(BoltHit)->Arg(1)->Arg(4)->Iterations(36)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(MissileHit)
    ->Arg(static_cast<int>(MissileType::Concussion))
    ->Arg(static_cast<int>(MissileType::Mega))
    ->Iterations(36)
    ->Unit(benchmark::kMicrosecond)
    ->UseRealTime();
BENCHMARK(RailShot)->Iterations(36)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(BeamTick)->Iterations(36)->Unit(benchmark::kMicrosecond)->UseRealTime();
