#include "game/halls/HallCore.h"
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityShell.h"
#include "game/facility/SpaceShape.h"
#include "game/halls/GiantHallBuilder.h"
#include "game/levels/Craft.h"
#include "game/pilot/PlayerVitals.h"
#include "game/run/LevelScars.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Facility;

namespace {

struct DrumHall {
    DrumHall()
    {
        FacilityBuilder::FacilityLayout plan;
        plan.boxes = {hall};
        plan.Measure();
        shell = FacilityBuilder::BuildShell(*level, plan);
        GiantHallBuilder::Seal(*shell, hall, {}, 5);
        core = HallCore::Create(*level, *shell, hall);
    }
    const FacilityBox hall{.min = {0, 0, 0},
                           .max = {44, 24, 44},
                           .style = static_cast<int>(BoxStyle::HallDrum),
                           .shape = BoxShape::RingGallery,
                           .theme = 1};
    Ref<SceneObject> level = SceneObject::Create("Level");
    Ref<Voxels::VoxelWorld> shell;
    Ref<HallCore> core;
};

} // namespace

TEST(HallCore, BlowsAfterEnoughHitsAndLetsItsDrumBeShotApart)
{
    Play play;
    const DrumHall built;
    const FacilityBox& hall = built.hall;
    Voxels::VoxelWorld& shell = *built.shell;
    HallCore& core = *built.core;

    const Vec3 side = Right * HallMeasures(hall).drum, drum = hall.Center() + side, wall{44, 12, 22};
    constexpr int Lamps = 200; // lamps in sealed walls break, too
    EXPECT_LT(shell.CarveSphere(drum, 3, {}), Lamps);
    auto& other = SceneObject::Create("Prop").Add<Voxels::VoxelWorld>();
    other.Init({4, 4, 4}, Voxels::Connectivity::None);
    for (int i = 0; i < 9; ++i) {
        Voxels::VoxelWorld::Carving(other, {drum, drum, 3, {}});
        shell.CarveSphere(wall, 3, {}); // too far away
    }
    EXPECT_EQ(core.Damage(), 9);
    for (int i = 0; i < 5; ++i)
        shell.CarveSphere(drum, 3, {});
    EXPECT_FALSE(core.Spent()) << "54 of 60";
    shell.CarveSphere(drum, 3, {});
    EXPECT_TRUE(core.Spent());
    const int left = shell.SolidCount;
    play.Frames(5);
    EXPECT_LT(shell.SolidCount, left - 5 * Lamps) << "the second crater";
    EXPECT_GT(shell.CarveSphere(hall.Center() - side, 3, {}), 5 * Lamps);
    EXPECT_LT(shell.CarveSphere(wall, 3, {}), Lamps);
    EXPECT_EQ(core.Damage(), 63);
}

TEST(HallCore, BlowsInSilenceWhenItsLevelIsEnteredAgain)
{
    Play play;
    auto& craft = Levels::PlaceCraft({22, 12, 6}, NoTurn, true);
    auto& pilot = *craft.Get<Gameplay::PlayerVitals>();
    Gameplay::LevelScars::Kept scars;
    {
        const DrumHall first;
        Gameplay::LevelScars::Begin(scars, *first.level);
        const Vec3 drum = first.hall.Center() - Forward * HallMeasures(first.hall).drum;
        for (int i = 0; i < 7; ++i)
            first.shell->CarveSphere(drum, 3, {});
        play.Seconds(0.5f);
        EXPECT_TRUE(first.core->Spent());
        EXPECT_LT(pilot.Shield + pilot.Hull, 370) << "the pilot stands beside it";
        Gameplay::LevelScars::End();
        first.level->Destroy();
    }
    play.Frame();
    pilot.SetVitals(270, 100);
    const DrumHall again;
    const int whole = again.shell->SolidCount;
    Gameplay::LevelScars::Begin(scars, *again.level);
    play.Seconds(0.5f);
    EXPECT_TRUE(again.core->Spent());
    EXPECT_LT(again.shell->SolidCount, whole - 10'000);
    EXPECT_EQ(pilot.Shield + pilot.Hull, 370);
    Gameplay::LevelScars::End();
}
