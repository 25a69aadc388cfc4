#include "game/common/KorvaneLayers.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// A running engine and a block of concrete, 32 m long, with room for many shots.
struct Quarry {
    static constexpr Int3 Dims{128, 128, 128};
    Play play;
    VoxelWorld* rock = nullptr;

    explicit Quarry(Connectivity rule)
    {
        rock = &SceneObject::Create("Rock").Add<VoxelWorld>();
        const bool paged = rule == Connectivity::None;
        rock->Init(Dims, rule, false, false, 0.25f, paged);
        const std::vector<uint8_t> cells(static_cast<size_t>(Dims.x) * Dims.y * Dims.z,
                                         static_cast<uint8_t>(VoxelType::Concrete));
        if (paged)
            rock->SetPages(0, 8 * 8 * 8, cells, 0);
        else
            std::ranges::copy(cells, rock->VoxelData().begin());
        rock->AmbientOcclusion = rock->GreedyMeshing = true;
        rock->MarkAllDirty();
        rock->RebuildDirtyNow();
    }
};

/// From the shot until its hole is drawn and can be flown into. Each hole lies in fresh rock.
template <class Carve> void Shoot(benchmark::State& state, Connectivity rule, Carve&& carve)
{
    auto quarry = std::make_unique<Quarry>(rule);
    int64_t shots = 0, removed = 0;
    for (auto _ : state) {
        if (shots++ % 125 == 124) {
            state.PauseTiming();
            quarry.reset();
            quarry = std::make_unique<Quarry>(rule);
            state.ResumeTiming();
        }
        const int64_t at = shots % 125;
        removed += carve(Vec3{4 + at % 5 * 6, 4 + at / 5 % 5 * 6, 4 + at / 25 * 6});
        VoxelWorld::FlushAllDirtyNow();
    }
    state.counters["cells"] = static_cast<double>(removed) / static_cast<double>(shots);
}

void MissileCrater(benchmark::State& state)
{
    Shoot(state, static_cast<Connectivity>(state.range(0)), [](Vec3 at) { return VoxelWorld::CarveAll(at, 2.2f, {}); });
}

void ReactorBlast(benchmark::State& state)
{
    Shoot(state, Connectivity::None, [](Vec3 at) { return VoxelWorld::CarveAll(at, 8, {}); });
}

void CuttingBeam(benchmark::State& state)
{
    Shoot(state, Connectivity::None, [](Vec3 at) {
        return VoxelWorld::CarveCapsuleAll(at, at + Vec3{2.5f, 2, 1.5f}, 0.35f, {});
    });
}

void PlasmaHit(benchmark::State& state)
{
    Shoot(state, Connectivity::None, [](Vec3 at) { return VoxelWorld::CarveAll(at, 0.6f, {}); });
}

/// A drone bursts into cubes and pieces with bodies of their own, and all of it is meshed.
void DroneDeath(benchmark::State& state)
{
    const Quarry engine(Connectivity::None);
    SceneObject::Create("Pool").Add<FX::VoxelDebrisPool>();
    int64_t pieces = 0;
    for (auto _ : state) {
        state.PauseTiming();
        SceneObject& object = SceneObject::Create("Drone");
        object.SetLayer(KorvaneLayers::Enemy);
        object.Pose().SetPosition({0, 100, 0});
        auto& drone = object.Add<VoxelWorld>();
        drone.Init(Int3{28}, Connectivity::Core, false, false, 0.125f);
        for (int64_t i = 0; i < 28 * 28 * 28; ++i) {
            const float off = glm::distance(Vec3(drone.Coord(i)), Vec3{13.5f});
            if (off < 14)
                drone.SetRaw(drone.Coord(i), off < 3                              ? VoxelType::RobotCore
                                             : static_cast<int>(off * 4) % 9 == 0 ? VoxelType::DroneFrame
                                                                                  : VoxelType::RobotArmor);
        }
        drone.MarkAllDirty();
        drone.RebuildDirtyNow();
        drone.BreakApartOnDeath();
        drone.RememberHit({0.5f, 101.75f, 1.75f}, {0.5f, 101.75f, 1.75f}, 0.5f);
        state.ResumeTiming();
        drone.Shatter();
        state.PauseTiming();
        for (VoxelWorld* world : FindAll<VoxelWorld>())
            if (world->Object().Layer() == KorvaneLayers::Fragment) {
                world->Object().DestroyNow();
                ++pieces;
            }
        state.ResumeTiming();
    }
    state.counters["pieces"] = static_cast<double>(pieces) / static_cast<double>(state.iterations());
}

} // namespace

BENCHMARK(MissileCrater)
    ->Arg(static_cast<int>(Connectivity::None))
    ->Arg(static_cast<int>(Connectivity::Ground))
    ->Unit(benchmark::kMicrosecond)
    ->UseRealTime();
BENCHMARK(ReactorBlast)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(CuttingBeam)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(DroneDeath)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(PlasmaHit)->Unit(benchmark::kMicrosecond)->UseRealTime();
