#include "engine/core/Scenes.h"
#include "game/campaign/Airways.h"
#include "game/campaign/WayMap.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelScene.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>

using namespace Korvane;
using namespace Korvane::Gameplay;

namespace {

/// Builds the largest level that needs way finding. Returns the region that its walls fill.
Bounds EnterVault(Play& play)
{
    CampaignRunState::Ensure().StartPlanet(7);
    Scenes::Load("CampaignFusionCore");
    play.Frames(3);
    Bounds region;
    for (const auto& world : Voxels::VoxelScene::StaticSolids)
        region.Add(world->WorldBounds());
    return region;
}

/// Draws the map on entering the level.
void SurveyVault(benchmark::State& state)
{
    Play play;
    const Bounds region = EnterVault(play);
    for (auto _ : state)
        benchmark::DoNotOptimize(CraftRoom(region, 2).Count());
}

/// Finds the way in the background: once for each goal and after each hole.
void DrawWayMap(benchmark::State& state)
{
    Play play;
    const auto room = std::make_shared<const CraftRoom>(EnterVault(play), 2.0f);
    for (auto _ : state)
        benchmark::DoNotOptimize(WayMap(room, {0, 60, 50}).Near(Zero));
}

/// Leads all markers of the hall; the game does so several times a second.
void LookAhead(benchmark::State& state)
{
    Play play;
    EnterVault(play);
    const std::vector<Goal> goals = Guide::Current->others();
    for (const Goal& goal : goals)
        while (!Airways::Knows(goal))
            play.Frame();
    float aside = 0;
    for (auto _ : state) {
        aside = aside < 0 ? 30 : -30; // from another place, so that it looks anew each time
        for (const Goal& goal : goals)
            benchmark::DoNotOptimize(Airways::Lead({aside, 60, 50}, goal));
    }
}

BENCHMARK(SurveyVault)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(DrawWayMap)->Unit(benchmark::kMillisecond)->Iterations(20);
BENCHMARK(LookAhead)->Unit(benchmark::kMicrosecond)->Iterations(200);

} // namespace
