#include "game/voxels/VoxelWorld.h"
#include "engine/physics/Queries.h"
#include "engine/render/CellRenderer.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/ChunkCells.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

VoxelWorld& MakeWorld(Int3 dims, bool paged = false, bool outsideSolid = false)
{
    VoxelWorld& world = SceneObject::Create("World").Add<VoxelWorld>();
    world.Init(dims, Connectivity::None, outsideSolid, false, 0.25f, paged);
    world.GreedyMeshing = world.AmbientOcclusion = true;
    return world;
}

VoxelWorld& MakeBlock(Int3 dims, VoxelType type, bool paged = false, bool outsideSolid = false)
{
    VoxelWorld& world = MakeWorld(dims, paged, outsideSolid);
    if (paged)
        world.SetPages(0, dims.x * dims.y * dims.z / VoxelStore::PageCells,
                       std::vector<uint8_t>(dims.x * dims.y * dims.z, static_cast<uint8_t>(type)), 0);
    else
        std::ranges::fill(world.VoxelData(), static_cast<uint8_t>(type));
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return world;
}

} // namespace

TEST(VoxelWorld, RockShowsOnlyItsSkin)
{
    Play play;
    for (const bool paged : {false, true}) {
        VoxelWorld& rock = MakeBlock({48, 48, 48}, VoxelType::Concrete, paged);
        EXPECT_EQ(rock.SolidCount, 48 * 48 * 48);
        EXPECT_EQ(rock.Picture()->ChunksShown(), 26);
        EXPECT_EQ(rock.TriangleCount(), 108);
        VoxelWorld& buried = MakeBlock({48, 48, 48}, VoxelType::Concrete, paged, true);
        EXPECT_EQ(buried.Picture()->ChunksShown(), 0);
        rock.ReleaseNative();
        buried.ReleaseNative();
    }
    EXPECT_TRUE(VoxelWorld::All.empty());

    SceneObject& sector = SceneObject::Create("Sector");
    sector.SetActive(false);
    SceneObject::Create("Wall", sector).Add<VoxelWorld>().Init({4, 4, 4}, Connectivity::None);
    EXPECT_EQ(VoxelWorld::All.size(), 1u);
    sector.Destroy();
    play.Frame();
    EXPECT_TRUE(VoxelWorld::All.empty()) << "one that never woke leaves too";
}

TEST(VoxelWorld, WhatIsRebuiltIsSolidAtOnce)
{
    Play play;
    VoxelWorld& wall = MakeBlock({32, 32, 32}, VoxelType::Concrete);
    const Vec3 eye{4, 4, -5};
    EXPECT_NEAR(Physics::Ray(eye, Forward, 100).distance, 5, 1e-3f);

    wall.SetRaw(16, 16, 0, VoxelType::Air);
    wall.MarkDirty({16, 16, 0}, true);
    EXPECT_NEAR(Physics::Ray(eye, Forward, 100).distance, 5, 1e-3f) << "not before the flush";
    VoxelWorld::FlushAllDirtyNow();
    EXPECT_NEAR(Physics::Ray(eye + Vec3{0.1f, 0.1f, 0}, Forward, 100).distance, 5.25f, 1e-3f);

    wall.SetPassable(true);
    wall.MarkAllDirty();
    wall.RebuildDirtyNow();
    EXPECT_FALSE(Physics::Ray(eye, Forward, 100));
    EXPECT_GT(wall.TriangleCount(), 0);

    wall.SetPassable(false);
    wall.MarkAllDirty();
    wall.RebuildDirtyNow();
    EXPECT_TRUE(Physics::Ray(eye, Forward, 100));
    wall.ReleaseNative();
    EXPECT_FALSE(Physics::Ray(eye, Forward, 100)) << "what is released is gone at once";
}

TEST(VoxelWorld, CoolingChangesTheLookAndNothingElse)
{
    Play play;
    VoxelWorld& wall = MakeBlock({32, 32, 32}, VoxelType::Concrete);
    const int cold = wall.TriangleCount();
    EXPECT_GT(wall.CarveSphere({4, 4, 0}, 0.6f, {}), 0);
    VoxelWorld::FlushAllDirtyNow();
    const auto hottest = [&] {
        uint8_t most = 0;
        for (int i = 0; i < 32 * 32 * 32; ++i)
            most = std::max(most, wall.HeatReader()(wall.Coord(i)));
        return most >> 1;
    };
    const int glowing = wall.TriangleCount();
    EXPECT_GT(glowing, cold);
    const int hot = hottest();
    EXPECT_GT(hot, 80);
    play.Seconds(1.3f);
    EXPECT_NEAR(hot - hottest(), 127 / 2, 6);
    play.Seconds(1.4f);
    EXPECT_EQ(hottest(), 0);
    EXPECT_LT(wall.TriangleCount(), glowing); // cold cells share faces again
    std::vector<uint8_t> marks(32 * 32 * 32);
    wall.CopyHeat(marks);
    EXPECT_GT(std::ranges::count(marks, 1), 0) << "scorch marks stay";
}

TEST(VoxelWorld, FlagsTheNeighboursThatAChangeUncovers)
{
    Play play;
    VoxelWorld& world = MakeWorld({33, 16, 48});
    EXPECT_EQ(world.ChunkIndex(1, 0, 1), 4);
    const struct {
        Int3 cell;
        bool reshaped;
        std::vector<Int3> chunks;
    } cases[] = {{{16, 5, 31}, true, {{0, 0, 1}, {1, 0, 1}, {1, 0, 2}}},
                 {{16, 5, 31}, false, {{1, 0, 1}}},
                 {{0, 0, 0}, true, {{0, 0, 0}}}};
    for (const auto& c : cases) {
        std::ranges::fill(world.VoxelData(), 0);
        world.MarkAllDirty();
        world.RebuildDirtyNow();
        std::ranges::fill(world.VoxelData(), static_cast<uint8_t>(VoxelType::Concrete)); // only flagged chunks will show it
        world.MarkDirty(c.cell, c.reshaped);
        world.RebuildDirtyNow();
        std::vector<Int3> shown;
        for (int z = 0; z < 3; ++z)
            for (int x = 0; x < 3; ++x)
                if (world.Picture()->Chunk({x, 0, z}))
                    shown.push_back({x, 0, z});
        EXPECT_EQ(shown, c.chunks);
    }
}

TEST(VoxelWorld, FillsAllItsCellsAtOnce)
{
    Play play;
    const Int3 dims{37, 20, 50};
    const auto rock = [](Int3 cell) {
        return cell.x < 16 || (cell.x ^ cell.y ^ cell.z) & 8 ? VoxelType::DarkRock : VoxelType::Air;
    };
    for (const bool paged : {false, true}) {
        VoxelWorld& world = MakeWorld(dims, paged);
        for (const Int3 to : {dims, Int3{3, 3, 100}}) // the second build reuses the state of the first
            world.Fill([&](ChunkCells& chunk) {
                if (to == dims)
                    chunk.Each(rock);
                chunk.Box({-5, 2, 2}, to == dims ? Int3{0} : to, VoxelType::Slate);
            });
        int solid = 0, wrong = 0;
        for (int i = 0; i < dims.x * dims.y * dims.z; ++i) {
            const Int3 cell = world.Coord(i);
            const bool slate = cell.x < 3 && cell.y == 2 && cell.z >= 2;
            wrong += world.Get(cell) != (slate ? VoxelType::Slate : rock(cell));
            solid += world.Get(cell) != VoxelType::Air;
        }
        EXPECT_EQ(wrong, 0);
        EXPECT_EQ(world.SolidCount, solid);
        EXPECT_TRUE(Physics::Ray({-1, 1, 1}, Right, 2)) << "it can be hit at once";
        world.Object().DestroyNow();
    }
}

TEST(VoxelWorld, KnowsItsPlaceAndItsCells)
{
    Play play;
    VoxelWorld& world = MakeWorld({8, 4, 8}, false, true);
    world.Object().Pose().SetPose({10, 0, 0}, Euler(0, 90, 0));
    world.SetRaw(7, 3, 0, VoxelType::Concrete);
    const Vec3 centre = world.VoxelCenterWorld({7, 3, 0});
    EXPECT_NEAR(glm::distance(centre, Vec3{10.125f, 0.875f, -1.875f}), 0, 1e-4f);
    EXPECT_TRUE(world.ContainsSolidAtWorld(centre));
    EXPECT_FALSE(world.ContainsSolidAtWorld(centre + Vec3{0, 0.25f, 0}));
    EXPECT_EQ(world.WorldToVoxel(centre), Int3(7, 3, 0));
    EXPECT_TRUE(world.SolidAt({-1, 0, 0}));
    EXPECT_EQ(world.Get(-1, 0, 0), VoxelType::Air);
    EXPECT_NEAR(world.WorldBounds().min.z, -2, 1e-4f);
    world.Nudge({1, 0, 0});
    EXPECT_NEAR(world.WorldBounds().min.x, 11, 1e-4f);

    int64_t faces, glowing;
    world.CountFaces(faces, glowing);
    EXPECT_EQ(faces, 3) << "outside is solid";
    world.SetRoomGrade(Bounds{{11, 0, -2}, {11.3f, 1, 0}}, 0.5f, 2);
    EXPECT_EQ(world.ShadeAt({7, 3, 1}, VoxelType::Concrete), 0.5f);
    EXPECT_EQ(world.ShadeAt({7, 3, 2}, VoxelType::Concrete), 1);
    EXPECT_EQ(world.ShadeAt({7, 3, 1}, VoxelType::RobotCore), 1);
}

TEST(VoxelWorld, StandsInTheListsItBelongsTo)
{
    Play play;
    VoxelWorld& world = MakeWorld({0, 5, -3});
    EXPECT_EQ(world.Dims, Int3(1, 5, 1));
    world.SetRaw(0, 4, 0, VoxelType::Concrete);
    EXPECT_THROW(world.Init({8, 8, 8}, Connectivity::None, false, true, 0.25f, true), std::invalid_argument);
    EXPECT_EQ(world.Get(0, 4, 0), VoxelType::Concrete) << "a refused set-up changes nothing";

    const auto stands = [&] { return std::ranges::count(VoxelWorld::StaticSolids, Ref<VoxelWorld>(world)); };
    EXPECT_EQ(stands(), 1);
    world.SetPassable(true);
    EXPECT_EQ(stands(), 0);
    world.SetPassable(false);
    world.Object().SetLayer(KorvaneLayers::Fragment);
    world.RefreshStaticSolidRegistration();
    EXPECT_EQ(stands(), 0);
    EXPECT_TRUE(world.IsCombatTarget());

    world.Init({4, 4, 4}, Connectivity::None);
    EXPECT_EQ(VoxelWorld::All.size(), 1u);
    world.MarkAllDirty();
    world.Object().Destroy();
    play.Frame(); // the last frame of this world: no chunk of it is meshed any more
    EXPECT_TRUE(VoxelWorld::All.empty());
}
