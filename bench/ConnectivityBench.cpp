#include "game/voxels/VoxelConnectivity.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// Ten million cells of rock with caves in it, held by its ground.
struct Mountain {
    static constexpr int Edge = 216;
    std::vector<uint8_t> cells = std::vector<uint8_t>(Edge * Edge * Edge);
    std::vector<int> crater; ///< chunks that a missile's hole touches

    Mountain()
    {
        for (int z = 0; z < Edge; ++z)
            for (int y = 0; y < Edge; ++y)
                for (int x = 0; x < Edge; ++x) {
                    const bool cave = std::sin(x * 0.11f) + std::sin(y * 0.13f) + std::sin(z * 0.12f) > 1.2f;
                    cells[x + Edge * (y + Edge * z)] = cave || y > 190 ? 0 : 1;
                }
        for (int z = 6; z < 8; ++z)
            for (int y = 6; y < 8; ++y)
                for (int x = 6; x < 8; ++x)
                    crater.push_back(x + 14 * (y + 14 * z));
    }
};

void ConnectivityOfACrater(benchmark::State& state)
{
    const Mountain mountain;
    VoxelConnectivity search(Int3{Mountain::Edge});
    const VoxelConnectivity::Rule ground{Connectivity::Ground};
    search.Find(mountain.cells, {}, ground);
    for (auto _ : state)
        benchmark::DoNotOptimize(search.Find(mountain.cells, mountain.crater, ground));
}

void ConnectivityOfAFirstShot(benchmark::State& state)
{
    const Mountain mountain;
    for (auto _ : state) {
        VoxelConnectivity search(Int3{Mountain::Edge});
        benchmark::DoNotOptimize(search.Find(mountain.cells, {}, {Connectivity::Ground}));
    }
}

} // namespace

BENCHMARK(ConnectivityOfACrater)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(ConnectivityOfAFirstShot)->Unit(benchmark::kMicrosecond)->UseRealTime();
