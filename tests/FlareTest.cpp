/*
 * Throws flares at a wall of cells and follows them in simulated time, from launch through
 * sticking or falling to burning out. The fixture holds the world, a launcher and the wall; a test
 * launches through Throw(), lets play run on, then reads the flare or the launcher's counts.
 * Members are initialised in declared order, so play exists before the first object is created.
 */
#include "game/flight/Flare.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/flight/FlareLauncher.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Flight;

namespace {

/// A launcher that looks along +z at a wall whose face stands at z = 6.
class Flares : public testing::Test {
protected:
    static constexpr float Face = 6;

    Play play;
    SceneObject& craft = SceneObject::Create("Craft");
    FlareLauncher& launcher = craft.Add<FlareLauncher>();
    CellCollider& wall = MakeWall();

    static CellCollider& MakeWall()
    {
        SceneObject& object = SceneObject::Create("Wall");
        object.Pose().SetPosition({-4, -4, Face});
        // 32 cells of 0.25 span -4 to 4 across and up; 16 cells reach from z = 6 to 10.
        return MakeCells(object, {32, 32, 16}, 0.25f, [](Int3) { return true; });
    }
    static Flare& Newest()
    {
        const auto all = FindAll<Flare>();
        // Flares are used again, so the latest spawn time, not the place in the list, tells which
        // was thrown last. Needs at least one flare.
        return **std::max_element(all.begin(), all.end(), [](auto* a, auto* b) { return a->SpawnTime() < b->SpawnTime(); });
    }
    Flare& Throw()
    {
        launcher.Launch(craft.Pose(), Zero);
        return Newest();
    }
};

} // namespace

TEST_F(Flares, TheOldestOfTenIsThrownAgain)
{
    for (int i = 0; i < 11; ++i) {
        const float ready = launcher.ReadyFraction();
        EXPECT_EQ(ready, 1);
        Throw();
        EXPECT_EQ(launcher.ActiveCount(), std::min(i + 1, 10));
        play.Seconds(0.2f);
        launcher.Launch(craft.Pose(), Zero); // too early
        // 0.57 after 0.2 s fits a wait of about 0.35 s (0.2 / 0.35). The refused launch must not
        // restart it, or the flare wouldn't be ready after 0.36 s.
        EXPECT_NEAR(launcher.ReadyFraction(), 0.57f, 0.03f);
        play.Seconds(0.16f);
    }
    EXPECT_EQ(FindAll<Flare>(true).size(), 10u);
    launcher.ClearAll();
    EXPECT_EQ(launcher.ActiveCount(), 0);
}

TEST_F(Flares, StickUntilTheWallIsShotAway)
{
    Flare& flare = Throw();
    play.Seconds(1);
    const Vec3 held = flare.Pose().Position();
    EXPECT_NEAR(held.z, Face - 0.06f, 0.01f);
    play.Seconds(1);
    EXPECT_EQ(flare.Pose().Position(), held);

    // Keeps the cells whose centres lie more than 1 from the flare, so it loses its hold while the
    // rest of the wall stands.
    FillCells(wall, [&](Int3 c) { return glm::distance(wall.Object().Pose().PointToWorld((Vec3(c) + 0.5f) * 0.25f), held) > 1; });
    play.Seconds(0.5f);
    EXPECT_LT(flare.Pose().Position().y, held.y - 0.1f);
}

TEST_F(Flares, PassThroughZonesAndBounceOffWhatMoves)
{
    SceneObject& zone = SceneObject::Create("Zone");
    zone.Pose().SetPosition({0, 0, 2});
    zone.Add<BoxCollider>().trigger = true;
    Flare& first = Throw();
    play.Seconds(1);
    EXPECT_GT(first.Pose().Position().z, 5);

    SceneObject& drone = SceneObject::Create("Drone");
    drone.Pose().SetPosition({0, 0, 4});
    drone.Add<BoxCollider>().Set(Zero, {2, 2, 0.5f});
    drone.Add<LooseBody>().SetKinematic(true);
    Flare& second = Throw();
    play.Seconds(1);
    EXPECT_LT(second.Pose().Position().y, -1) << "it fell off";
}

TEST_F(Flares, NeverStartInsideAWall)
{
    for (const float distance : {0.6f, 0.45f, 0.2f, 0.1f}) {
        craft.Pose().SetPosition({0, 0, Face - distance});
        const Vec3 start = Throw().Pose().Position();
        // At 0.1 from the wall the start must lie between z = 5.9 and 6.
        EXPECT_FALSE(Physics::Overlaps(start, 0.01f, Korvane::KorvaneLayers::StructureMask)) << distance;
        EXPECT_GT(start.z, craft.Pose().Position().z) << distance;
        play.Seconds(0.5f);
    }
}

TEST_F(Flares, LightUpAndDieDown)
{
    const auto& light = *Throw().Object().Get<PointLight>();
    EXPECT_EQ(light.intensity, 0);
    // Seconds to wait, then the bounds of the intensity. The waits add up to 0.3, 25.3, 28.5 and
    // 29.5 s; by 30.5 s the flare is gone.
    const std::pair<float, Vec2> phases[] = {{0.3f, {6, 9.5f}}, {25, {6, 9.5f}}, {3.2f, {2, 5}}, {1, {0.5f, 2.5f}}};
    for (const auto& [seconds, between] : phases) {
        play.Seconds(seconds);
        EXPECT_GT(light.intensity, between.x) << seconds;
        EXPECT_LT(light.intensity, between.y) << seconds;
    }
    play.Seconds(1);
    EXPECT_EQ(launcher.ActiveCount(), 0);
}
