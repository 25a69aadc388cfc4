#include "game/pilot/Arsenal.h"

#include <gtest/gtest.h>

using namespace Korvane::Weapons;

namespace {

Arsenal With(std::initializer_list<Loot> owned)
{
    Arsenal arsenal;
    for (const Loot loot : owned)
        arsenal.Add(loot);
    return arsenal;
}

constexpr Loot PlasmaTo(int level) { return {UpgradeId::Plasma, level}; }
constexpr Loot TwoHoming{UpgradeId::Homing, 2};

} // namespace

TEST(Arsenal, WhatIsOwnedAlreadyComesAsMissiles)
{
    const struct {
        Arsenal before;
        Loot found, granted;
        int plasma, homing;
    } cases[] = {
        {{}, {}, {}, 1, 0},
        {{}, PlasmaTo(Loot::NextLevel), PlasmaTo(2), 2, 0},
        {{}, PlasmaTo(9), PlasmaTo(4), 4, 0},
        {With({PlasmaTo(4)}), PlasmaTo(5), PlasmaTo(4), 4, 0},
        {With({PlasmaTo(4)}), PlasmaTo(Loot::NextLevel), TwoHoming, 4, 2},
        {With({PlasmaTo(3)}), PlasmaTo(2), TwoHoming, 3, 2},
        {With({{UpgradeId::Quad}}), {UpgradeId::Quad}, TwoHoming, 1, 2},
        {With({{UpgradeId::Quad}}), {UpgradeId::Arc}, {UpgradeId::Arc}, 1, 0},
        {With({TwoHoming}), TwoHoming, TwoHoming, 1, 4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.found.Text());
        Arsenal arsenal = c.before;
        EXPECT_EQ(arsenal.Add(c.found), c.granted);
        EXPECT_EQ(arsenal.PlasmaLevel, c.plasma);
        EXPECT_EQ(arsenal.Stock(MissileType::Homing), c.homing);
    }
}

TEST(Arsenal, AnEmptyRackHandsBackToConcussionMissiles)
{
    Arsenal arsenal = With({{UpgradeId::Mega, 1}, {UpgradeId::Guided, 1}});
    arsenal.CycleMissile(1);
    EXPECT_EQ(arsenal.Missile, MissileType::Guided);
    EXPECT_TRUE(arsenal.Take(MissileType::Mega));
    EXPECT_EQ(arsenal.Missile, MissileType::Guided);
    EXPECT_TRUE(arsenal.Take(MissileType::Guided));
    EXPECT_EQ(arsenal.Missile, MissileType::Concussion);
    EXPECT_FALSE(arsenal.Take(MissileType::Guided));
    EXPECT_FALSE(arsenal.Take(MissileType::Concussion));
    arsenal.CycleMissile(-1);
    EXPECT_EQ(arsenal.Missile, MissileType::Concussion);
    EXPECT_TRUE(arsenal.IsBasic());
}

TEST(Arsenal, AWreckKeepsWhatThePilotHadUntilItIsRecovered)
{
    Arsenal pilot = With({PlasmaTo(3), {UpgradeId::Rail}, {UpgradeId::Cluster, 3}});
    pilot.CycleGun(1);
    EXPECT_EQ(pilot.Gun, GunType::Rail);
    const Arsenal wreck = pilot.Drop();
    EXPECT_TRUE(pilot.IsBasic());
    EXPECT_EQ(pilot.Gun, GunType::Plasma);
    EXPECT_FALSE(wreck.IsBasic());
    EXPECT_EQ(wreck.Gun, GunType::Plasma);

    pilot.Add({UpgradeId::Arc});
    pilot.Add({UpgradeId::Cluster, 1});
    pilot.Merge(&wreck);
    pilot.Merge(nullptr);
    EXPECT_EQ(pilot.PlasmaLevel, 3);
    EXPECT_TRUE(pilot.Rail && pilot.Arc && !pilot.Quad);
    EXPECT_EQ(pilot.Stock(MissileType::Cluster), 4);
}

TEST(Loot, ReadsAsThePilotSeesIt)
{
    const std::pair<Loot, const char*> labels[] = {
        {{}, ""},
        {PlasmaTo(Loot::NextLevel), "PLASMA +1"},
        {PlasmaTo(3), "PLASMA LEVEL 3"},
        {{UpgradeId::Cutter}, "DEEP WALL CUTTER"},
        {{UpgradeId::Cluster, 1}, "CLUSTER MISSILE x1"},
        {{UpgradeId::Mega, 2}, "MEGA MISSILES x2"},
    };
    for (const auto& [loot, label] : labels)
        EXPECT_EQ(loot.Label(), label);
}
