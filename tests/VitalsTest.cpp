#include "game/common/Korvane.h"
#include "game/pilot/PlayerVitals.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using Korvane::Gameplay::PlayerVitals;

TEST(PlayerVitals, TheShieldTakesWhatItCanAndTheHullTheRest)
{
    Play play;
    auto& pilot = SceneObject::Create("Craft").Add<PlayerVitals>();
    const struct {
        float amount, shield, hull;
        bool hullHit;
    } hits[] = {{40, 60, 270, false}, {60, 0, 270, false}, {50, 0, 220, true}, {0, 0, 220, true},
                {-5, 0, 220, true},   {NAN, 0, 220, true}, {9999, 0, 0, true}};
    int deaths = 0;
    pilot.Died.Add([&] { ++deaths; });
    for (const auto& hit : hits) {
        pilot.TakeDamage(hit.amount, {0, 0, 9});
        EXPECT_EQ(pilot.Shield, hit.shield) << hit.amount;
        EXPECT_EQ(pilot.Hull, hit.hull) << hit.amount;
        EXPECT_EQ(pilot.LastHitHull, hit.hullHit) << hit.amount;
    }
    pilot.TakeDamage(10, Zero);
    EXPECT_EQ(deaths, 1);
    EXPECT_EQ(pilot.Hits.back().dir, Forward);
    pilot.ResetVitals();
    EXPECT_FALSE(pilot.Dead());
    EXPECT_TRUE(pilot.Hits.empty());
}

TEST(PlayerVitals, TheShieldMendsFourSecondsAfterTheLastHit)
{
    Play play;
    auto& pilot = SceneObject::Create("Craft").Add<PlayerVitals>();
    pilot.TakeDamage(60, Zero);
    play.Seconds(3.9f);
    EXPECT_EQ(pilot.Shield, 40);
    play.Seconds(1.1f);
    EXPECT_NEAR(pilot.Shield, 52, 0.7f);
    play.Seconds(10);
    EXPECT_EQ(pilot.Shield, 100);
}
