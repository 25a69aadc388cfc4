/*
 * Tests the map that remembers walls and things seen from the craft, and the radar that shows it.
 * The HoloMapExplorer tests feed it sight lines directly and then read the slice texture or ask
 * what was spotted. The Radar tests run a craft with a cockpit through whole frames, with keys,
 * wheel, waypoints and damage as input. Key focus and the reported waypoint are reached through
 * static calls, not through the radar object.
 */
#include "game/cockpit/NavRadar.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/render/FrameDescription.h"
#include "engine/render/Texture.h"
#include "game/common/Focus.h"
#include "game/common/Notices.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScanTarget.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Gameplay;
using Explorer = HoloMapExplorer;

namespace {

/// The brightest dot on the line from the craft straight ahead.
struct Outline {
    float metres;
    int green; ///< its green differs between the own level, above and below
};
// Green above this means a wall on the ship's own level; walls above or below must stay under it.
constexpr int Bright = 180;

// Walks the middle column from the centre row to the last, which is the direction of ahead, and
// reads the green byte of each four-byte texel. A row's centre is turned into metres: three
// quarters along the texture at range 40 gives (0.75 * 2 - 1) * 40 = 20. Of equally bright dots
// the nearest wins, and an all-dark line gives 0 for both.
Outline FindAhead(Explorer& explorer, Vec3 ship, Vec3 ahead, float range)
{
    const TextureUpload upload = explorer.UpdateSliceTexture(ship, ahead, range)->Describe();
    Outline found{0, 0};
    for (int row = Explorer::TexSize / 2; row < Explorer::TexSize; ++row) {
        const size_t texel = static_cast<size_t>(row * Explorer::TexSize + Explorer::TexSize / 2);
        const int green = static_cast<int>((*upload.pixels)[4 * texel + 1]);
        if (green > found.green)
            found = {((static_cast<float>(row) + 0.5f) / Explorer::TexSize * 2 - 1) * range, green};
    }
    return found;
}

} // namespace

TEST(HoloMapExplorer, DrawsWallsThatWereSeenByTheirStorey)
{
    Play play;
    // At 126 the eye is just under 128 while a ship 13 m higher is at 139, so the bands must work
    // together; -300 covers heights below zero. Walls of earlier rounds stay in the scene, but
    // more than 100 m away in height.
    for (const float base : {0.0f, 126.0f, -300.0f}) { // heights are kept in bands of 128 m
        WallAt(20, 4).Pose().SetPosition({-5, base - 5, 20});
        SceneObject& eye = SceneObject::Create("Eye");
        eye.Pose().SetPosition({0, base, 0});
        Explorer explorer;
        // The background has a green of its own, so it is measured before anything has been seen.
        const int clear = FindAhead(explorer, {0, base, 0}, Forward, 40).green;
        for (int frame = 0; frame < 60; ++frame)
            explorer.SampleLineOfSight(eye.Pose());

        const Outline wall = FindAhead(explorer, {0, base, 0}, Forward, 40);
        EXPECT_NEAR(wall.metres, 21, 2);
        EXPECT_GT(wall.green, Bright);
        EXPECT_EQ(FindAhead(explorer, {0, base, 0}, Right, 40).green, clear) << "it lies to the left then";
        // The names tell where the wall lies from the ship: a ship 12 m lower has it above.
        const int above = FindAhead(explorer, {0, base - 12, 0}, Forward, 40).green;
        const int below = FindAhead(explorer, {0, base + 13, 0}, Forward, 40).green;
        EXPECT_TRUE(clear < below && below < above && above < Bright) << clear << ' ' << below << ' ' << above;
        EXPECT_EQ(FindAhead(explorer, {0, base + 30, 0}, Forward, 40).green, clear) << "another storey";

        float least, most;
        // The range is asked for 30 m above the eye: it ends 12 m over that height, yet reaches
        // down to the wall. For base 126 that is 168 at the top and between 119 and 126 at the
        // bottom.
        explorer.GetElevationRange(base + 30, least, most);
        EXPECT_EQ(most, base + 42);
        EXPECT_TRUE(least > base - 7 && least < base) << "down to the wall's foot";
    }
}

TEST(HoloMapExplorer, KnowsDronesByThemselvesAndNotAsWalls)
{
    Play play;
    const VoxelDroneAI& drone = DroneAt({0, 0, 15});
    SceneObject& eye = SceneObject::Create("Eye");
    Explorer explorer;
    for (int frame = 0; frame < 60; ++frame)
        explorer.SampleLineOfSight(eye.Pose());
    EXPECT_TRUE(explorer.IsSpotted(drone));
    // The drone is on the ship's own level, where a wall would be brighter than this.
    EXPECT_LT(FindAhead(explorer, Zero, Forward, 40).green, Bright);
    explorer.Reset();
    EXPECT_FALSE(explorer.IsSpotted(drone));
}

TEST(HoloMapExplorer, SpotsWhatNoWallHides)
{
    Play play;
    WallAt(20, 4); // 1 m thick
    const struct {
        Vec3 at;
        bool seen;
        // The last point is at a smaller angle from Forward than the one beside the wall, but
        // about 64 m away instead of 42, so distance decides.
        const char* why;
    } cases[] = {
        {{0, 0, 19}, true, "before the wall"}, {{0, 0, 21}, true, "stuck in it"},      {{0, 0, 30}, false, "behind it"},
        {{30, 0, 30}, true, "beside it"},      {{0, 0, -10}, false, "behind the eye"}, {{40, 0, 50}, false, "too far"},
    };
    Explorer explorer;
    for (const auto& one : cases) {
        const auto& thing = ScanTarget::Create(SceneObject::Create("Root"), one.at, ScanKind::Objective, "THING");
        explorer.CheckEntityVisibility(Zero, Forward, thing, one.at);
        EXPECT_EQ(explorer.IsSpotted(thing), one.seen) << one.why;
    }
}

namespace {

// Gives each test a craft with vitals and a child cockpit with the main camera and the radar,
// already run for two frames.
class Radar : public testing::Test {
protected:
    Radar()
    {
        vitals = &craft.Add<PlayerVitals>();
        cockpit.Add<Camera>().main = true;
        radar = &cockpit.Add<NavRadar>();
        play.Frames(2);
    }
    // The key is held for one frame and released for another, so that repeated calls count as
    // separate presses.
    void Press(Key key)
    {
        Input::Press(key, true);
        play.Frame();
        Input::Press(key, false);
        play.Frame();
    }

    // Members are built in this order: play comes before the scene objects, and craft before the
    // cockpit that takes it as parent.
    Play play;
    SceneObject& craft = SceneObject::Create("Craft");
    SceneObject& cockpit = SceneObject::Create("Cockpit", craft);
    PlayerVitals* vitals;
    NavRadar* radar;
};

} // namespace

TEST_F(Radar, MapTakesKeysAndWheelOnlyWhileItIsOpen)
{
    Press(Key::RightBracket);
    EXPECT_EQ(radar->fullRange, 130);
    Press(Key::M);
    EXPECT_TRUE(radar->fullScreen);
    EXPECT_TRUE(Focus::Has(Focus::Map));
    Press(Key::RightBracket);
    EXPECT_EQ(radar->fullRange, 150);
    Input::TurnWheel(1);
    play.Frame();
    EXPECT_EQ(radar->fullRange, 136);
    // Eight steps of 20 from 136 would reach 296, so this checks the upper limit of 240.
    for (int i = 0; i < 8; ++i)
        Press(Key::RightBracket);
    EXPECT_EQ(radar->fullRange, 240);

    Focus::Take(Focus::Menu);
    Press(Key::M);
    EXPECT_TRUE(radar->fullScreen) << "keys belong to the menu";
    Focus::Take(Focus::Menu, false);
    // The map is still open, as the menu kept M from closing it, so the cockpit goes while the map
    // holds the focus.
    cockpit.Destroy();
    play.Frame();
    EXPECT_FALSE(Focus::Has(Focus::Map)) << "a map that is gone keeps no keys";
}

TEST_F(Radar, LeadsWhereTheCockpitDoes)
{
    EXPECT_FALSE(NavRadar::Objective());
    NavRadar::ReportWaypoint({{1, 2, 3}, "KEY"});
    EXPECT_EQ(NavRadar::Objective().at, (Vec3{1, 2, 3}));
    ASSERT_EQ(radar->StoreyMarks(-10).size(), 1u);
    // A mark's height is relative to the height asked for: 2 - (-10) = 12.
    EXPECT_EQ(radar->StoreyMarks(-10)[0].height, 12);
    // A waypoint lasts only briefly after its report, so whoever shows it must keep reporting it.
    play.Seconds(0.3f);
    EXPECT_FALSE(NavRadar::Objective()) << "it is no longer shown";
}

TEST_F(Radar, ForgetsWithTheCraft)
{
    DroneAt({0, 0, 15});
    play.Seconds(0.2f);
    EXPECT_EQ(radar->StoreyMarks(0).size(), 1u);
    vitals->TakeDamage(9999, Zero);
    // No frame runs after the damage, so the marks must be gone as soon as TakeDamage returns.
    EXPECT_TRUE(radar->StoreyMarks(0).empty());
}
