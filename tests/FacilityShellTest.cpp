#include "game/facility/FacilityShell.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"
#include "game/facility/FacilityLighting.h"
#include "game/facility/SpaceShape.h"
#include "game/power/FacilityEmergency.h"
#include "game/sectors/SectorManager.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Facility;
using Voxels::VoxelType;

TEST(FacilityShell, WallsCanBeDugAndDeepRockCannot)
{
    Play play;
    FacilityBuilder::FacilityLayout plan;
    const FacilityBox left{.min = {0, 0, 0}, .max = {10, 8, 10}}, right{.min = {24, 0, 0}, .max = {34, 8, 10}},
        far{.min = {0, 0, 60}, .max = {10, 8, 70}},
        door{.min = {2, 0, 4}, .max = {8, 6, 6}, .kind = BoxKind::Bulkhead, .axis = 2};
    plan.boxes = {left, right, far, door};
    plan.Measure();
    EXPECT_EQ(plan.origin, Vec3(-2.5f));
    const auto& shell = FacilityBuilder::BuildShell(SceneObject::Create("Level"), plan);
    const auto at = [&](Vec3 place) { return shell.Get(shell.WorldToVoxel(place)); };
    EXPECT_EQ(at({5, 4, 2}), VoxelType::Air);
    EXPECT_NE(at({5, 3, 5}), VoxelType::Air) << "the bulkhead fills its doorway";
    EXPECT_EQ(at({5, 4, 12.9f}), VoxelType::Concrete) << "thin enough behind a wall";
    EXPECT_EQ(at({17, 4, 5}), VoxelType::Concrete) << "14 m between two rooms";
    EXPECT_EQ(at({5, 4, 35}), VoxelType::Bedrock) << "50 m between two rooms";
    EXPECT_EQ(at({-2.3f, 4, 5}), VoxelType::Bedrock) << "the rim of the grid";
}

TEST(FacilityShell, EveryShapeHasAirInsideItsBoxAlone)
{
    for (int shape = 0; shape <= static_cast<int>(BoxShape::RingGallery); ++shape) {
        const FacilityBox room{.min = {0, 0, 0}, .max = {30, 16, 24}, .shape = static_cast<BoxShape>(shape)};
        int open = 0;
        for (float x = -3.5f; x < 34; x += 1)
            for (float y = -3.5f; y < 20; y += 1)
                for (float z = -3.5f; z < 28; z += 1)
                    if (SpaceSdf({x, y, z}, room) < 0) {
                        ++open;
                        EXPECT_LT(BoxSdf({x, y, z}, room), 0) << shape;
                    }
        EXPECT_GT(open, 30 * 16 * 24 / 3) << shape;
    }
}

TEST(FacilityLighting, LampsWakeWithTheRoomTheyLeadToAndHangOnCurvedWallsToo)
{
    using namespace FacilityBuilder;
    Play play;
    FacilityEmergency::Begin(true, false, 1);
    const auto corridor = [](Vec3 min, Vec3 max) {
        return FacilityBox{.min = min, .max = max, .kind = BoxKind::Corridor, .axis = 2};
    };
    FacilityLayout plan;
    plan.rooms = {{.box = {.min = {0, 0, 0}, .max = {24, 10, 14}}},
                  {.type = RoomType::Lab,
                   .box = {.min = {0, 0, 30}, .max = {24, 12, 54}, .shape = BoxShape::Dome},
                   .doors = {{.side = South, .latMin = 8, .latMax = 16, .yMin = 3, .yMax = 9.5f}}},
                  {.type = RoomType::Lab, .box = {.min = {0, 0, 70}, .max = {14, 10, 84}}}};
    plan.corridors = {corridor({8, 3, 13.75f}, {16, 9.5f, 34}), corridor({8, 0, 50}, {14, 6, 70.25f}),
                      corridor({0, 0, 13.75f}, {5, 5, 34})};
    SceneObject& root = SceneObject::Create("Level");
    for (Room& room : plan.rooms) {
        plan.boxes.push_back(room.box);
        room.sector = &Sandbox::SectorManager::Attach(root).Register("Room", Bounds{room.box.min, room.box.max}, 20);
    }
    plan.boxes.insert(plan.boxes.end(), plan.corridors.begin(), plan.corridors.end());
    plan.Measure();
    FacilityLighting::Place(root, BuildShell(root, plan), plan, 1);
    const auto hasLamp = [&](size_t room, Vec3 place) {
        return std::ranges::any_of(plan.rooms[room].sector->contentRoot->AllInChildren<Light>(true),
                                   [&](const Light* lamp) { return glm::distance(lamp->Pose().Position(), place) < 2; });
    };
    EXPECT_TRUE(hasLamp(1, {2.5f, 4, 17})) << "in the second corridor to the same room";
    EXPECT_TRUE(hasLamp(1, {12, 10, 33})) << "above the door";
    FacilityEmergency::ResetStatics();
}
