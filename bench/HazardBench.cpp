#include "game/hazards/ElectricalArcHazard.h"
#include "game/hazards/PowerTargets.h"
#include "game/voxels/FindCells.h"
#include "tests/Play.h"
#include "tests/TestHall.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Voxels;
using Gameplay::ElectricalArcHazard;

namespace {

/// A hall and 30 rooms in which every seam glows: far more than any level has.
struct GlowingHall {
    Play play;
    TestHall hall;
    std::vector<Int3> seams = FindCells(hall.world->VoxelReader(), {Int3{0}, hall.world->Dims - 1},
                                        MaterialSet::Where([](VoxelType type) { return type == VoxelType::Charcoal; }));

    GlowingHall() { Paint(VoxelType::AccentStrip); }
    void Paint(VoxelType type)
    {
        for (const Int3 seam : seams)
            hall.world->Repaint(seam, type);
        play.Frame();
    }
};

/// The cost of one cut cable in its frame, without meshing.
void PowerOutage(benchmark::State& state)
{
    GlowingHall level;
    const auto& views = state.range(0) ? level.hall.hallViews : level.hall.roomViews;
    size_t next = 0;
    int64_t dark = 0;
    for (auto _ : state) {
        const Vec3 cut = views[next++ % views.size()].eye;
        ElectricalArcHazard::TriggerLocalPowerOutage(cut);
        state.PauseTiming();
        for (const Int3 seam : level.seams)
            dark += level.hall.world->Get(seam) == VoxelType::PanelDark;
        level.Paint(VoxelType::AccentStrip);
        state.ResumeTiming();
    }
    state.counters["cells"] = static_cast<double>(dark) / static_cast<double>(state.iterations());
}

/// A question that each drone asks up to three times a second.
void FindConduit(benchmark::State& state)
{
    Play play;
    const TestHall hall;
    size_t next = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            Gameplay::PowerTargets::FindConduit(hall.hallViews[next++ % hall.hallViews.size()].eye - Vec3{0, 3, 0}));
}

BENCHMARK(PowerOutage)->ArgName("hall")->Arg(0)->Arg(1)->Iterations(8)->Unit(benchmark::kMillisecond);
BENCHMARK(FindConduit)->Unit(benchmark::kMicrosecond);

} // namespace
