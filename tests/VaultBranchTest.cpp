#include "game/campaign/AnchorKey.h"
#include "game/sectors/SectorManager.h"
#include "game/vault/VaultStages.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Monuments;
using Voxels::VoxelType;

namespace {

/// The rock of a whole network, built chunk by chunk on demand.
class Rock {
public:
    explicit Rock(const VaultBranches::Layout& layout) : layout(layout)
    {
        for (const VaultBranches::Branch& b : layout.branches) {
            const Int3 count = (grids.emplace_back(b.Cells()).size + 15) / 16;
            chunks.emplace_back(count.x * count.y * count.z);
        }
    }

    /// Whether that cell is solid for a craft; `isInside`: some branch has a cell there.
    VoxelType At(Vec3 place, bool* isInside = nullptr)
    {
        VoxelType found = VoxelType::Air;
        for (size_t i = 0; i < grids.size(); ++i) {
            const Int3 cell = Floor((place - grids[i].corner) / VaultBranches::VoxelSize);
            if (glm::any(glm::lessThan(cell, Int3{0})) || glm::any(glm::greaterThanEqual(cell, grids[i].size)))
                continue;
            if (isInside)
                *isInside = true;
            if (const VoxelType type = ChunkOf(i, cell).Get(cell); type != VoxelType::Air)
                found = type;
        }
        return found;
    }

private:
    Voxels::ChunkCells& ChunkOf(size_t branch, Int3 cell)
    {
        const Int3 place = cell / 16, min = place * 16, count = (grids[branch].size + 15) / 16;
        auto& chunk = chunks[branch][place.x + count.x * (place.y + count.y * place.z)];
        if (!chunk) {
            chunk = std::make_unique<Voxels::ChunkCells>();
            chunk->min = min;
            chunk->end = glm::min(min + 16, grids[branch].size);
            layout.branches[branch].Rock(grids[branch].corner, One).Execute(*chunk);
        }
        return *chunk;
    }

    const VaultBranches::Layout& layout;
    std::vector<VaultBranches::Branch::Grid> grids;
    std::vector<std::vector<std::unique_ptr<Voxels::ChunkCells>>> chunks; ///< of each branch
};

/// One cell of a world made of these shapes.
VoxelType Cell(const VaultBranchFillJob& job, Vec3 place)
{
    Voxels::ChunkCells chunk;
    const Int3 cell = Floor((place - job.origin) / job.voxelSize);
    chunk.min = cell / 16 * 16;
    chunk.end = chunk.min + 16;
    job.Execute(chunk);
    return chunk.Get(cell);
}

} // namespace

/// Every machine must plan the same network from one seed, or pilots in a match would fly through each other's walls.
TEST(VaultBranches, ASeedIsOneNetwork)
{
    const struct {
        int seed;
        const char* burrows; ///< panel, kind and height of the mouth
        int exitPanel;
        float escape, seconds;
    } cases[] = {
        {1, "5D33.0 1h115.5 9c73.0 8h117.5 4c83.5 2h41.5 ", 11, 334.9f, 25.2f},
        {7, "1D36.5 2h68.0 5c40.0 7h67.5 11c88.0 3h74.5 ", 9, 288.7f, 23.1f},
    };
    for (const auto& expected : cases) {
        const VaultBranches::Layout plan = VaultBranches::Plan(expected.seed, 1);
        std::string burrows;
        for (const VaultBranches::Mouth& mouth : plan.mouths)
            for (const VaultBranches::Branch& b : plan.branches)
                if (b.panel == mouth.panel && mouth.round)
                    burrows += fmt::format("{}{}{:.1f} ", b.panel,
                                           b.name[0] == 'D'                           ? 'D'
                                           : b.style == VaultBranchFillJob::StyleHive ? 'h'
                                                                                      : 'c',
                                           mouth.y);
        EXPECT_EQ(burrows, expected.burrows);
        EXPECT_EQ(plan.exitPanel, expected.exitPanel);
        EXPECT_NEAR(Way(plan.escapeRoute).Length(), expected.escape, 0.05f);
        EXPECT_NEAR(plan.EscapeSeconds(), expected.seconds, 0.05f);
    }
}

TEST(VaultBranches, EveryNetworkCanBeBuiltAndFled)
{
    constexpr float Craft = 1;
    for (int seed = 1; seed <= 25; ++seed)
        for (const auto& [tier, burrows] : {std::pair{1, 6}, {3, 7}, {9, 8}}) {
            const VaultBranches::Layout plan = VaultBranches::Plan(seed, tier);
            EXPECT_EQ(plan.branches.size(), 15u);
            EXPECT_EQ(plan.mouths.size(), 1u + static_cast<size_t>(burrows));
            for (const VaultBranches::Branch& b : plan.branches)
                EXPECT_LE(b.Cells().Cells(), VaultBranches::MostCells) << b.name;

            Rock rock(plan);
            const std::vector<Vec3>& route = plan.escapeRoute;
            for (size_t i = 2; i < route.size(); ++i) // from the burrow's mouth on
                for (float t = 0; t < 1; t += 0.05f)
                    for (const Vec3 side : {Zero, Up, Down, Left, Right, Forward, Back}) {
                        bool isInside = false;
                        const Vec3 place = Lerp(route[i - 1], route[i], t) + side * Craft;
                        ASSERT_EQ(rock.At(place, &isInside), VoxelType::Air)
                            << "seed " << seed << ", tier " << tier << ", leg " << i << " at " << t;
                        ASSERT_TRUE(isInside) << "the void";
                    }
        }
}

/// Rooms that only touch may keep a wall of one cell between them.
TEST(VaultBranches, RoomsThatMeetAreOpenToEachOther)
{
    for (int seed = 1; seed <= 12; ++seed) {
        const VaultBranches::Layout plan = VaultBranches::Plan(seed, 1);
        Rock rock(plan);
        for (const VaultBranches::Branch& b : plan.branches) {
            std::vector<Bounds> rooms;
            for (const BranchPrim& prim : b.prims)
                if (prim.kind == BranchPrim::Room)
                    rooms.push_back(prim.Around());
            for (auto one = rooms.begin(); one != rooms.end(); ++one)
                for (auto other = rooms.begin(); other != one; ++other) {
                    const Vec3 min = glm::max(one->min, other->min), max = glm::min(one->max, other->max);
                    if (glm::any(glm::greaterThan(min, max)))
                        continue;
                    for (const Vec3 side : {Zero, Right, Left, Forward, Back})
                        EXPECT_EQ(rock.At((min + max) * 0.5f + side * 0.4f), VoxelType::Air) << "seed " << seed << ", " << b.name;
                }
        }
    }
}

TEST(VaultBranches, RubbleClosesWaysAndColumnsLeaveThemFree)
{
    constexpr float Craft = 1;
    constexpr int Sides = 16;
    int plugs = 0, loose = 0;
    for (int seed = 1; seed <= 12; ++seed) {
        const VaultBranches::Layout plan = VaultBranches::Plan(seed, 3);
        Rock rock(plan);
        const auto fits = [&](Vec3 place) {
            return std::ranges::all_of(std::array{Zero, Up, Down, Left, Right, Forward, Back},
                                       [&](Vec3 side) { return rock.At(place + side * Craft) == VoxelType::Air; });
        };
        for (const VaultBranches::Branch& b : plan.branches)
            for (const BranchPrim& prim : b.prims) {
                if (prim.kind != BranchPrim::Plug && !prim.IsTunnel())
                    continue;
                const Quat along = LookRotation(prim.b - prim.a);
                if (prim.kind == BranchPrim::Plug) {
                    int past = 0;
                    for (int i = 0; i < Sides; ++i)
                        past += fits((prim.a + prim.b) * 0.5f + along * Euler(0, 0, 360.0f / Sides * i) * Up * (prim.ra + Craft));
                    ++plugs;
                    loose += past > Sides / 2;
                }
                for (float t = 0; prim.IsTunnel() && t < 1; t += 0.05f)
                    for (const Vec3 side : {Zero, Up, Down, Left, Right})
                        ASSERT_NE(rock.At(Lerp(prim.a, prim.b, t) + along * side * Craft), VoxelType::Obsidian)
                            << "seed " << seed << ", " << b.name;
            }
    }
    EXPECT_LT(loose, plugs / 100) << "hang free in a chamber";
}

TEST(VaultBranchFill, EachRuleHasItsPlace)
{
    using enum VoxelType;
    const std::vector<BranchPrim> prims{
        BranchPrim::Box(BranchPrim::Room, {20, 20, 20}, {4, 4, 12}),              // a corridor along z
        BranchPrim::Box(BranchPrim::Bulkhead, {20, 20, 20}, {4, 4, 1}),           // shut in its middle
        BranchPrim::Box(BranchPrim::SolidBox, {20, 20, 12}, {2, 1, 1}, Obsidian), // a block
        BranchPrim::Box(BranchPrim::SolidBox, {40, 20, 12}, {2, 1, 1}, Obsidian), // one that no corridor leads to
        BranchPrim::GlowNodeAt({25, 20, 14}, 1, CrystalAmber),                    // in its wall
        BranchPrim::Capsule(BranchPrim::Hive, {20, 60, 10}, {20, 60, 40}, 5, 5, 1),
        BranchPrim::Capsule(BranchPrim::Plug, {20, 60, 24}, {20, 60, 26}, 7, 0, 1),
    };
    VaultBranchFillJob job{prims, Zero, 0.5f, One, VaultBranchFillJob::StyleFacility};
    const auto isRock = [](VoxelType type) { return type == Slate || type == CoreSteel; };

    EXPECT_EQ(Cell(job, {20.25f, 20.25f, 28.25f}), Air);
    EXPECT_EQ(Cell(job, {20.25f, 16.25f, 28.25f}), CoreSteel); // the rail
    EXPECT_EQ(Cell(job, {23.75f, 16.25f, 28.25f}), Charcoal);  // the fillet at the wall's foot
    EXPECT_EQ(Cell(job, {23.75f, 16.25f, 31.25f}), Air);       // none where the corridor ends
    EXPECT_EQ(Cell(job, {23.75f, 16.25f, 22.25f}), Air);       // nor at the door
    EXPECT_EQ(Cell(job, {21.25f, 20.25f, 20.25f}), CrackedConcrete);
    EXPECT_EQ(Cell(job, {23.75f, 20.25f, 20.25f}), ReinforcedMetal);
    EXPECT_EQ(Cell(job, {20.25f, 20.25f, 12.25f}), Obsidian);
    EXPECT_TRUE(isRock(Cell(job, {40.25f, 20.25f, 12.25f})));
    EXPECT_EQ(Cell(job, {24.75f, 20.25f, 14.25f}), CrystalAmber);
    EXPECT_EQ(Cell(job, {24.25f, 17.25f, 28.25f}), PanelLight); // the lit band
    EXPECT_TRUE(isRock(Cell(job, {30.25f, 40.25f, 20.25f})));
    EXPECT_EQ(Cell(job, {20.25f, 60.25f, 15.25f}), Air);
    const VoxelType rubble = Cell(job, {20.25f, 60.25f, 25.25f});
    EXPECT_TRUE(rubble == CrackedConcrete || rubble == Scorched);

    job.style = VaultBranchFillJob::StyleHive;
    EXPECT_EQ(Cell(job, {23.75f, 16.25f, 28.25f}), Air); // only corridors of facilities are fitted out
    const VoxelType wall = Cell(job, {20.25f, 65.75f, 14.25f});
    EXPECT_TRUE(wall == Charcoal || wall == Obsidian || wall == CrystalViolet) << static_cast<int>(wall);
}

/// Neighbours share a border without a gap, and all keep out of the hall.
TEST(VaultBranchFill, WorldsKeepToTheirShare)
{
    VaultBranchFillJob job{{}, {-200, 0, -200}, 0.5f, One, VaultBranchFillJob::StyleCave};
    job.ownHalfDeg = 15;
    job.ownYMin = 20;
    job.ownYMax = 158;
    job.shellApothem = 92;
    job.shellY0 = -20;
    job.shellY1 = 172;
    const auto owners = [&](Vec3 place) {
        int count = 0;
        for (int panel = 0; panel < 12; ++panel) {
            job.ownCenterDeg = 30.0f * static_cast<float>(panel);
            count += Cell(job, place) != VoxelType::Air;
        }
        return count;
    };
    for (float x = -130.25f; x < 131; x += 7.5f)
        for (float z = -130.25f; z < 131; z += 7.5f) {
            const bool isCorner = std::abs(x) == std::abs(z); // on the border itself, every place must still have an owner
            const Vec3 place{x, 60.25f, z};
            float depth = -INFINITY;
            for (int panel = 0; panel < 12; ++panel)
                depth = std::max(depth, glm::dot(place, Vec3{std::sin(0.5235988f * static_cast<float>(panel)), 0,
                                                             std::cos(0.5235988f * static_cast<float>(panel))}));
            EXPECT_EQ(owners(place), depth <= 92 ? 0 : isCorner ? 2 : 1) << x << " " << z;
        }
    EXPECT_EQ(owners({0.25f, 10.25f, 120.25f}), 0); // below all of them
}

TEST(VaultBranchWorlds, OneSeedIsOneSetOfWorldsWithAllThatIsPlanned)
{
    Play play;
    std::vector<std::vector<uint8_t>> first;
    for (int run = 0; run < 2; ++run) {
        SceneObject& root = SceneObject::Create("Level");
        auto report = std::make_shared<AncientFusionVaultBuilder::Report>();
        report->layout = VaultBranches::Plan(1, 1);
        AncientFusionVaultBuilder::BuildBranches(root, *report, true);

        ASSERT_EQ(report->worlds.size(), 15u);
        EXPECT_EQ(report->gates, 2);
        EXPECT_EQ(root.AllInChildren<Gameplay::AnchorKey>(true).size(), 3u);
        EXPECT_EQ(report->branchProtectors.size(), 6u);
        std::vector<std::vector<uint8_t>> cells;
        for (const auto& branch : report->layout.branches) {
            const SceneObject* rock = FindObject(branch.name);
            ASSERT_TRUE(branch.sector && rock) << branch.name;
            const auto& world = *rock->Get<Voxels::VoxelWorld>();
            world.CopyVoxels(cells.emplace_back(world.VoxelReader().Length()));
        }
        if (run == 0)
            first = std::move(cells);
        else
            EXPECT_TRUE(first == cells);

        // Machines are built only when the pilot comes near; the construction report may be gone by then.
        report.reset();
        const size_t before = root.AllInChildren<Voxels::VoxelWorld>(true).size();
        root.Get<Sandbox::SectorManager>()->WakeAllNow();
        EXPECT_EQ(root.AllInChildren<Voxels::VoxelWorld>(true).size(), before + 4);
        root.DestroyNow();
    }
    EXPECT_TRUE(play.Complaints().empty());
}
