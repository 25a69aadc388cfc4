#include "game/weapons/MatchHarm.h"

#include <gtest/gtest.h>

using namespace Korvane::Weapons;
using Korvane::Gameplay::HitKind;

TEST(MatchHarm, ABoltHurtsLessWhereMoreOfThemFly)
{
    const struct {
        int level;
        bool quad;
        float damage;
    } bolts[] = {{0, false, 18.333f}, {1, false, 18.333f}, {2, false, 17.286f},
                 {4, false, 15.889f}, {9, false, 15.889f}, {1, true, 5.156f}};
    for (const auto& bolt : bolts)
        EXPECT_NEAR(MatchHarm::OfBolt(bolt.level, bolt.quad), bolt.damage, 1e-2f) << bolt.level;
    EXPECT_EQ(MatchHarm::Of(HitKind::Bolt), MatchHarm::OfBolt(1, false));
    EXPECT_EQ(MatchHarm::Of(HitKind::Mega), 200);
    EXPECT_EQ(MatchHarm::Of(HitKind::Arc), 6);
}
