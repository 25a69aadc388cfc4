#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// Two rooms of 6 m with 2 m of rock between them and a lamp in the left one.
struct TwoRooms {
    Play play;
    SceneObject& root = SceneObject::Create("Level");
    VoxelWorld& world = SceneObject::Create("Rock", root).Add<VoxelWorld>();
    const Vec3 left{4, 4, 4}, right{9.7f, 4, 4};

    TwoRooms()
    {
        world.Init({64, 32, 32}, Connectivity::None, true);
        std::fill(world.VoxelData().begin(), world.VoxelData().end(), static_cast<uint8_t>(VoxelType::Concrete));
        Fill({4, 4, 4}, {28, 28, 28}, VoxelType::Air);
        Fill({36, 4, 4}, {60, 28, 28}, VoxelType::Air);
        Fill({20, 27, 14}, {24, 28, 18}, VoxelType::LightPanel);
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        VoxelLightVolume::BuildForRoot(root);
    }
    void Fill(Int3 min, Int3 max, VoxelType type)
    {
        for (int z = min.z; z < max.z; ++z)
            for (int y = min.y; y < max.y; ++y)
                for (int x = min.x; x < max.x; ++x)
                    world.SetRaw(x, y, z, type);
    }
    float LightAt(Vec3 place) const { return VoxelLightVolume::Active()->SampleWorldLight(place).g; }
};

} // namespace

TEST(LightVolume, FollowsLampsAndWalls)
{
    TwoRooms rooms;
    EXPECT_GT(rooms.LightAt(rooms.left), 0.1f);
    EXPECT_EQ(rooms.LightAt(rooms.right), 0);

    rooms.world.CarveCapsule({6.5f, 4, 4}, {9.5f, 4, 4}, 1.5f, {});
    VoxelLightVolume::InvalidateWorldRegion({NAN, 4, 4}, 1); // an invalid place is ignored, and the others still count
    rooms.play.Seconds(1);
    EXPECT_GT(rooms.LightAt(rooms.right), 0.01f) << "light comes through the hole";

    rooms.world.CarveSphere({5.5f, 6.8f, 4}, 1.5f, {});
    rooms.play.Seconds(1);
    EXPECT_LT(rooms.LightAt(rooms.left), 0.001f) << "the lamp is gone";
    EXPECT_TRUE(rooms.play.Complaints().empty());
}

TEST(LightVolume, WhatBurstsTakesItsLightAlongAsFarAsItShone)
{
    Play play;
    SceneObject& root = SceneObject::Create("Level");
    VoxelWorld& hall = SceneObject::Create("Hall", root).Add<VoxelWorld>();
    hall.Init({160, 80, 160}, Connectivity::None, true);
    hall.Fill([](ChunkCells& chunk) {
        chunk.Box(chunk.min, chunk.end, VoxelType::DarkRock);
        chunk.Box(Int3{8}, {152, 72, 152}, VoxelType::Air);
    });
    VoxelWorld& crystal = SceneObject::Create("Crystal", root).Add<VoxelWorld>();
    crystal.Init({8, 16, 8}, Connectivity::None);
    crystal.Fill([](ChunkCells& chunk) { chunk.Box(chunk.min, chunk.end, VoxelType::CrystalCyan); });
    crystal.Pose().SetPosition({19, 2, 19});
    VoxelLightVolume::BuildForRoot(root);
    const auto along = [&] { // the light on the line from the lamp to the wall
        float brightest = 0, farthest = 0;
        for (float metres = 2; metres < 17; ++metres)
            if (const float at = VoxelLightVolume::Active()->SampleWorldLight({20 + metres, 3, 20}).g; at > 0.01f) {
                brightest = std::max(brightest, at);
                farthest = metres;
            }
        return Vec2{brightest, farthest};
    };
    EXPECT_GT(along().x, 0.5f);
    EXPECT_GT(along().y, 10);
    crystal.Retire(); // a collapse takes it over
    play.Seconds(1);
    EXPECT_EQ(along(), Vec2{0});
    crystal.Retire(false);
    play.Seconds(1);
    EXPECT_GT(along().x, 0.5f);
    crystal.ReleaseNative();
    play.Seconds(1);
    EXPECT_EQ(along(), Vec2{0});
}

TEST(LightVolume, CellsGrowWithTheLevel)
{
    Play play;
    struct Case {
        Int3 cells;
        float size;
        Int3 dims;
    };
    for (const Case& c : {Case{{32, 32, 32}, 1, {40, 40, 40}}, Case{{42, 42, 42}, 1.5f, {34, 34, 34}},
                          Case{{200, 60, 200}, 2.5f, {84, 28, 84}}}) {
        SceneObject& root = SceneObject::Create("Level");
        auto& world = root.Add<VoxelWorld>();
        world.Init(c.cells, Connectivity::None, false, false, 1, true);
        const VoxelLightVolume* volume = VoxelLightVolume::BuildForRoot(root);
        EXPECT_EQ(volume->CellSize(), c.size);
        // The origin lies on a multiple of the cell size: one more cell may be needed.
        EXPECT_TRUE(glm::all(glm::lessThanEqual(glm::abs(volume->GridDims() - c.dims), Int3{1}))) << volume->GridDims().x;
        root.DestroyNow();
        EXPECT_EQ(VoxelLightVolume::Active(), nullptr);
    }
}

TEST(LightVolume, OneStepOfLight)
{
    LightGrid grid;
    grid.Resize({4, 4, 4});
    std::fill(grid.opaque.begin(), grid.opaque.end(), uint8_t{1});
    grid.opaque[grid.Idx(1, 1, 1)] = grid.opaque[grid.Idx(2, 1, 1)] = grid.opaque[grid.Idx(3, 2, 1)] = 0;
    grid.lightA[grid.Idx(2, 1, 1)] = One;
    PropagateVoxelLightJob{grid, {Int3{0}, grid.dims}, grid.lightA, grid.lightB}.Execute(1);
    EXPECT_NEAR(grid.lightB[grid.Idx(1, 1, 1)].x, 0.8472f, 1e-5);
    EXPECT_EQ(grid.lightB[grid.Idx(3, 2, 1)].x, 0) << "no squeezing between two solid faces";
}

TEST(LightVolume, WhatIsRelitShowsInTheTexelsBeforeIt)
{
    LightGrid grid;
    grid.Resize({6, 5, 2});
    const auto pack = [&](LightBox box) {
        for (int slice = 0; slice < box.size.z; ++slice)
            SmoothAndPackLightJob{grid, box, grid.lightA}.Execute(slice);
    };
    pack({Int3{0}, grid.dims});
    grid.lightA[grid.Idx(3, 2, 1)] = {0.2f, 1, 3};
    pack({{2, 1, 0}, {3, 3, 2}}); // the cell, and everything that its light reaches
    const auto part = grid.texels;
    EXPECT_NE(part[grid.Idx(1, 1, 1)][3], 0u);
    pack({Int3{0}, grid.dims});
    EXPECT_EQ(part, grid.texels);
}
