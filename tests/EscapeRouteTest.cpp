#include "game/campaign/EscapeRoute.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Queries.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;

/// Up on one side of a wall, past its end and back on the other.
TEST(EscapeRoute, LeadsRoundWallsAndThroughRubble)
{
    const Play play;
    SceneObject::Create("Wall").Add<BoxCollider>().Set({30, 0, -10}, {1, 20, 80});
    const Gameplay::EscapeRoute route({{0, 0, 0}, {0, 0, 40}, {40, 0, 40}, {40, 0, 0}});

    const Vec3 nearWall{28, 0, 0}, seen = route.Target(nearWall); // the last leg is the nearest
    EXPECT_FALSE(Physics::Line(nearWall, seen)) << seen.x << " " << seen.z;
    EXPECT_GT(seen.z, 35);
    EXPECT_EQ(route.Target({40, 0, 30}), (Vec3{40, 0, 0})) << "it lies open to the end";

    SceneObject::Create("Rubble").Add<BoxCollider>().Set({40, 0, 20}, {10, 10, 2});
    EXPECT_LT(route.Target({40, 0, 25}).z, 18) << "behind it, so that one shoots it away";
}
