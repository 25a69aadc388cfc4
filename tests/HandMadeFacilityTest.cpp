#include "engine/core/SceneObject.h"
#include "game/campaign/FacilityKeycard.h"
#include "game/campaign/KeycardDoor.h"
#include "game/fortress/HandMadeFacilityBuilder.h"
#include "game/fortress/HandMadeLayout.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

using namespace Korvane;

TEST(HandMadeFacility, GrowsWithTheTierAndHasAirWhereverSomethingFloats)
{
    struct Case {
        const Facility::HandMadeLayout& plan;
        int tier;
        size_t rooms, corridors;
        int chamber;
    };
    for (const Case expected : {Case{Facility::HandMadeLayout1, 1, 22, 21, 20},
                                {Facility::HandMadeLayout2, 5, 15, 12, 13},
                                {Facility::HandMadeLayout3, 3, 14, 10, 12}}) {
        SCOPED_TRACE(fmt::format("tier {}", expected.tier));
        Play play;
        SceneObject& level = SceneObject::Create("Level");
        const auto layout = Facility::HandMadeFacilityBuilder::BuildAll(level, 5, expected.tier);
        EXPECT_EQ(layout.rooms.size(), expected.rooms);
        EXPECT_EQ(layout.corridors.size(), expected.corridors);
        EXPECT_EQ(layout.rooms[expected.chamber].sector->name, fmt::format("Reactor {}", expected.chamber));
        EXPECT_TRUE(layout.hasReactor);

        EXPECT_EQ(level.AllInChildren<Gameplay::FacilityKeycard>(true).size(), 3u);
        EXPECT_EQ(level.AllInChildren<Gameplay::KeycardDoor>(true).size(), 3u);

        std::vector<Vec3> open = layout.drones;
        for (const Facility::HandMadeLayout::Lock& lock : expected.plan.locks) {
            open.push_back(lock.card);
            for (const Vec3 floor : lock.pedestals)
                open.push_back(floor + Up);
        }
        const auto& shell = *level.GetInChildren<Voxels::VoxelWorld>();
        for (const Vec3 place : open)
            EXPECT_FALSE(shell.ContainsSolidAtWorld(place)) << place.x << " " << place.y << " " << place.z;
    }
}
