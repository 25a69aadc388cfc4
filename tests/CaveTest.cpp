#include "engine/core/Random.h"
#include "game/caves/CaveFormations.h"
#include "game/caves/CrystalCluster.h"
#include "game/caves/TunnelBuilder.h"
#include "game/fx/FxSystem.h"
#include "game/range/SandboxBuilder.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Sandbox;
using Voxels::VoxelType, Voxels::VoxelWorld;

namespace {

uint64_t Hash(const VoxelWorld& world)
{
    std::vector<uint8_t> cells(world.VoxelReader().Length());
    world.CopyVoxels(cells);
    uint64_t hash = 14695981039346656037ull;
    for (const uint8_t cell : cells)
        hash = (hash ^ cell) * 1099511628211ull;
    return hash;
}

} // namespace

TEST(GeneratedCave, ASeedIsOnePlan)
{
    const TunnelBuilder::CaveLayout plan = TunnelBuilder::Generate(1);
    EXPECT_EQ(plan.nodes.size(), 39u);
    EXPECT_EQ(plan.capsules.size(), 43u);
    EXPECT_NEAR(plan.pathLength, 177.9f, 0.1f);
    EXPECT_TRUE(plan.hasVault && plan.hasShortcut);
    for (int seed = 1; seed <= 200; ++seed) {
        const auto cave = TunnelBuilder::Generate(seed);
        EXPECT_EQ(cave.cavernMid.size(), 6u);
        EXPECT_GE(cave.nodes.size(), 32u);
        EXPECT_LE(cave.nodes.size(), 47u);
    }
}

/// Builds one whole cave twice and compares everything that a pilot relies on.
TEST(GeneratedCave, IsTheSameEveryTimeAndCanBeFlown)
{
    Play play;
    uint64_t hashes[2];
    Vec3 drones[2];
    for (int run = 0; run < 2; ++run) {
        SceneObject& root = SceneObject::Create("Level");
        GameRandom().Seed(run); // the shared dice must not matter
        const auto cave = TunnelBuilder::BuildAll(root, 5);
        VoxelWorld& rock = *root.GetInChildren<VoxelWorld>();
        hashes[run] = Hash(rock);
        ASSERT_GE(cave.drones.size(), 2u);
        drones[run] = cave.drones.back();
        EXPECT_TRUE(cave.hasReactor);
        EXPECT_FALSE(TunnelBuilder::Solid(rock, TunnelBuilder::SpawnPosition));
        EXPECT_FALSE(TunnelBuilder::Solid(rock, TunnelBuilder::PortalPosition));
        // The way is open from end to end except for the two plugs.
        for (size_t i = 0; i + 1 < cave.nodes.size(); ++i) {
            const Vec3 middle = (cave.nodes[i].pos + cave.nodes[i + 1].pos) * 0.5f;
            const bool plug = glm::length(middle - cave.rubbleCenter) < 4 || glm::length(middle - cave.grateCenter) < 1;
            EXPECT_TRUE(plug || !TunnelBuilder::Solid(rock, middle)) << "after node " << i;
        }
        EXPECT_TRUE(TunnelBuilder::Solid(rock, cave.rubbleCenter));
        ASSERT_EQ(cave.leading.size(), cave.cavernMid.size());
        EXPECT_EQ(std::ranges::adjacent_find(cave.leading), cave.leading.end()) << "two neighbouring caverns look alike";
        root.DestroyNow();
    }
    EXPECT_EQ(hashes[0], hashes[1]);
    EXPECT_EQ(hashes[0], 14156262488920987600u) << "the cave that every pilot knows by this seed has changed";
    EXPECT_EQ(drones[0], drones[1]);
    EXPECT_TRUE(play.Complaints().empty());
}

TEST(BlastRange, HoldsWhatIsToBeShot)
{
    Play play;
    SceneObject& root = SceneObject::Create("Level");
    SandboxBuilder::BuildAll(root);
    const auto find = [&](std::string_view name) -> VoxelWorld& {
        for (VoxelWorld* world : root.AllInChildren<VoxelWorld>())
            if (world->Object().Name() == name)
                return *world;
        throw std::out_of_range(std::string(name));
    };
    VoxelWorld& pillar = find("Target: Stacked Pillar");
    EXPECT_EQ(pillar.SolidCount, 848);
    EXPECT_EQ(pillar.CountType(VoxelType::DarkRock), 544);
    EXPECT_EQ(pillar.CountType(VoxelType::GlowingOre), 20);
    VoxelWorld& drone = find("Target: Prototype Drone");
    EXPECT_EQ(drone.SolidCount, 556);
    EXPECT_EQ(drone.CountType(VoxelType::Thruster), 23);
    EXPECT_EQ(drone.CountType(VoxelType::RobotCore), 20);

    VoxelWorld& top = find("Target: Block 2-0");
    const Vec3 before = top.Pose().Position();
    play.Seconds(1);
    EXPECT_LT(glm::length(top.Pose().Position() - before), 0.001f) << "the stack rests until it is hit";

    VoxelWorld& terrain = find("Terrain (voxel cavern)");
    EXPECT_FALSE(terrain.ContainsSolidAtWorld({0, 2, -3}));
    EXPECT_FALSE(terrain.ContainsSolidAtWorld({0, 1, 20})) << "the hidden chamber";
    EXPECT_EQ(terrain.Get(terrain.WorldToVoxel({-0.1f, 1, 16.2f})), VoxelType::ReinforcedMetal) << "the grate in the wall";
}

TEST(Crystals, BurstWithSparksWhetherALittleIsBrokenOffOrAllAtOnce)
{
    constexpr int Sparks = 140;
    Play play;
    const auto& effects = SceneObject::Create("Effects").Add<FX::FxSystem>();
    SceneObject& root = SceneObject::Create("Level");
    SeededStream dice(1);
    for (const float hole : {0.5f, 4.0f}) {
        VoxelWorld& world = CaveFormations::Crystals(root, Zero, Up, VoxelType::CrystalCyan, dice);
        const Ref<CrystalCluster> crystals(world.Object().Get<CrystalCluster>());
        play.Frames(2);
        EXPECT_TRUE(crystals);
        const int before = effects.SparkCount();
        world.CarveSphere({0, 0.5f, 0}, hole, {});
        play.Frame();
        EXPECT_FALSE(crystals) << hole;
        EXPECT_EQ(effects.SparkCount(), before + Sparks) << hole;
    }
}
