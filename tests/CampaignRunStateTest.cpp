#include "game/pilot/CampaignRunState.h"
#include "engine/core/Scenes.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using Gameplay::CampaignRunState;

TEST(CampaignRunState, NamesThingsByLevelAndHalfMetre)
{
    Play play;
    Scenes::Register("Somewhere", [] {});
    Scenes::Load("Somewhere");
    play.Frame();
    const std::pair<Vec3, const char*> cases[] = {
        {{1.25f, 0.2f, -3.75f}, "spawner:Somewhere:2,0,-8"},
        {{0.25f, -0.25f, 0.75f}, "spawner:Somewhere:0,0,2"}, // halves to the even neighbour
    };
    for (const auto& [place, id] : cases)
        EXPECT_EQ(CampaignRunState::MakePositionId("spawner", place), id);
}

TEST(CampaignRunState, ARestartBringsBackTheEnemiesOfItsLevelOnly)
{
    Play play;
    auto& run = CampaignRunState::Ensure();
    run.killedEnemies = {"enemy:Scout:Cave:1,2,3#0", "enemy:Scout:Vault:1,2,3#0", "Cave", "a:b"};
    run.destroyedSpawners = {"spawner:Cave:1,2,3", "spawner:Vault:1,2,3"};
    run.ClearSceneCombatState("");
    EXPECT_EQ(run.killedEnemies.size(), 4);
    run.ClearSceneCombatState("Cave");
    EXPECT_EQ(run.killedEnemies, (std::set<std::string>{"enemy:Scout:Vault:1,2,3#0", "Cave", "a:b"}));
    EXPECT_EQ(run.destroyedSpawners, (std::set<std::string>{"spawner:Vault:1,2,3"}));

    run.PrepareSector(run.activeSector);
    EXPECT_FALSE(run.killedEnemies.empty()) << "the same sector goes on";
    run.PrepareSector(run.activeSector + 1);
    EXPECT_TRUE(run.killedEnemies.empty());
}
