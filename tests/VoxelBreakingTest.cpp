#include "engine/core/Random.h"
#include "engine/physics/LooseBody.h"
#include "engine/render/CellRenderer.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/voxels/FragmentGlowFade.h"
#include "game/voxels/FragmentKillZone.h"
#include "tests/Play.h"
#include "tests/VoxelScene.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

constexpr float Inf = std::numeric_limits<float>::infinity();

std::vector<VoxelWorld*> Fragments()
{
    std::vector<VoxelWorld*> found;
    for (VoxelWorld* world : FindAll<VoxelWorld>())
        if (world->Object().Name().starts_with("Fragment"))
            found.push_back(world);
    return found;
}

/// Clears a layer of cells, so that everything above it breaks off.
void CutLayer(VoxelWorld& world, int axis, int slice)
{
    std::vector<Int3> cells;
    for (int64_t i = 0; i < world.Index(world.Dims - 1) + 1; ++i)
        if (world.Coord(i)[axis] == slice)
            cells.push_back(world.Coord(i));
    world.RemoveCells(cells);
    world.CheckSupport(true);
}

/// A body around a ball of core cells, as enemies have it.
VoxelWorld& Drone(int edge, int coreCells)
{
    VoxelWorld& drone = SolidBox(Int3{edge}, Connectivity::Core, VoxelType::RobotArmor, KorvaneLayers::Enemy);
    const Int3 centre{edge / 2};
    int made = 0;
    for (int reach = 0; made < coreCells; ++reach)
        for (int64_t i = 0; i < static_cast<int64_t>(drone.VoxelReader().Length()) && made < coreCells; ++i) {
            const Int3 off = glm::abs(drone.Coord(i) - centre);
            if (std::max({off.x, off.y, off.z}) == reach) {
                drone.SetRaw(drone.Coord(i), VoxelType::RobotCore);
                ++made;
            }
        }
    return drone;
}

int Recount(const VoxelWorld& world) { return static_cast<int>(world.VoxelReader().Length() - world.CountType(VoxelType::Air)); }

} // namespace

TEST(Breaking, ATowerFallsOntoItsStub)
{
    Play play;
    VoxelWorld& tower = SolidBox({4, 16, 4}, Connectivity::Ground);
    CutLayer(tower, 1, 5);
    ASSERT_EQ(Fragments().size(), 1u);
    VoxelWorld& fallen = *Fragments()[0];
    EXPECT_EQ(fallen.Object().Name(), "Fragment (160)");
    EXPECT_EQ(tower.SolidCount, 80);
    EXPECT_EQ(Recount(tower), 80);
    EXPECT_EQ(Recount(fallen), 160);
    auto* body = fallen.Object().Get<LooseBody>();
    ASSERT_TRUE(body);
    EXPECT_FLOAT_EQ(body->mass, 9.6f);
    EXPECT_NEAR(fallen.Pose().Position().y, 1.5f, 1e-5f);
    EXPECT_EQ(fallen.Picture()->overrides.Float("_Heat"), 1) << "it glows in its first picture";
    play.Seconds(2);
    EXPECT_NEAR(fallen.Pose().Position().y, 1.25f, 0.05f);

    Ref<VoxelWorld> reference(fallen);
    body->ResetPose({50, -59, 0}, NoTurn);
    play.Frame();
    EXPECT_TRUE(reference);
    play.Seconds(1);
    EXPECT_FALSE(reference);
}

TEST(Breaking, SmallPiecesCrumbleAndLargerOnesFall)
{
    Play play;
    auto& pool = SceneObject::Create("Pool").Add<FX::VoxelDebrisPool>();
    struct Case {
        int cells;
        float size;
        bool crumbles;
    };
    for (const auto [cells, size, crumbles] :
         {Case{6, 0.25f, true}, {7, 0.25f, false}, {14, 0.125f, true}, {15, 0.125f, false}}) {
        auto& world = SceneObject::Create("Beam").Add<VoxelWorld>();
        world.Init({20, 1, 3}, Connectivity::Free, false, false, size);
        for (int x = 0; x < 20; ++x)
            world.SetRaw(x, 0, 0, VoxelType::Concrete);
        for (int x = 0; x < cells; ++x)
            world.SetRaw(x, 0, 2, VoxelType::Concrete);
        world.MarkAllDirty();
        world.CheckSupport(true);
        EXPECT_EQ(pool.ActiveCount(), crumbles ? cells : 0);
        EXPECT_EQ(Fragments().size(), crumbles ? 0u : 1u);
        EXPECT_EQ(world.SolidCount, 20);
        world.Object().DestroyNow();
        for (VoxelWorld* fragment : Fragments())
            fragment->Object().DestroyNow();
        pool.Clear();
    }
}

TEST(Breaking, ABossDiesWithTheLastShotItWasPromised)
{
    Play play;
    VoxelWorld& boss = Drone(9, 50);
    boss.SetBossCore(3, 2, 12, 3);
    int deaths = 0;
    boss.CoreDestroyed.Add([&](VoxelWorld&, Vec3) { ++deaths; });
    EXPECT_EQ(boss.CoreBreakAt, 21);
    EXPECT_EQ(boss.BossHealthFraction(), 1);
    for (int hit = 1; hit <= 12; ++hit) {
        boss.CarveSphere(boss.VoxelCenterWorld({4, 4, 4}), 0.9f, {.shot = {ShotKind::Plasma, 1}});
        EXPECT_EQ(deaths, hit == 12) << "after hit " << hit;
        EXPECT_EQ(boss.BossHealthFraction() == 0, hit == 12);
    }
    EXPECT_EQ(deaths, 1);
}

TEST(Breaking, AShotBesideABossCoreStillShakesIt)
{
    Play play;
    VoxelWorld& boss = Drone(17, 100);
    boss.SetBossCore(0, 0, 2, 0); // 58 cells in two shots
    const auto cores = [&] { return boss.CountType(VoxelType::RobotCore); };
    {
        const CarveRules rules{.shot = {ShotKind::Plasma, 1}};
        boss.CarveSphere(boss.VoxelCenterWorld({0, 8, 8}), 0.5f, rules);
        EXPECT_EQ(cores(), 100 - 22); // three quarters of 29, halves to even
        boss.CarveSphere(boss.VoxelCenterWorld({16, 8, 8}), 0.5f, rules);
        EXPECT_GE(cores(), 100 - 29); // the same shot has one budget
    }
    {
        const int64_t before = cores();
        auto hit = [&, y = 0](const CarveRules& rules) mutable {
            boss.CarveSphere(boss.VoxelCenterWorld({16, y++ * 2, 0}), 0.2f, rules);
        };
        const CarveRules outer{.shot = {ShotKind::Plasma, 0.2f}};
        hit(outer);
        hit({.shot = {ShotKind::Plasma, 0}}); // a second shot explodes inside the blast of the first
        for (int i = 0; i < 4; ++i)
            hit(outer);
        EXPECT_GE(cores(), before - 6) << "and leaves the first one's budget as it was";
    }
    EXPECT_EQ(boss.SolidCount, Recount(boss));
    const int64_t before = cores();
    boss.CarveSphere(boss.VoxelCenterWorld({8, 8, 8}), 0.9f, {.shot = {ShotKind::Plasma, 0}});
    EXPECT_GE(cores(), before - 1); // a shot without power removes only the remainder carried over
}

TEST(Breaking, ADyingDroneFliesApartAndItsWreckageGoes)
{
    Play play;
    auto& pool = SceneObject::Create("Pool").Add<FX::VoxelDebrisPool>();
    int deaths = 0;
    for (int i = 0; i < 8; ++i) {
        VoxelWorld& drone = Drone(14, 20);
        drone.Pose().SetPosition({i * 10.0f, 0, 0});
        drone.BreakApartOnDeath();
        drone.CoreDestroyed.Add([&](VoxelWorld&, Vec3) { ++deaths; });
        const Ref<VoxelWorld> reference(drone);
        drone.RememberHit(drone.VoxelCenterWorld({0, 7, 7}), drone.VoxelCenterWorld({0, 7, 7}), 0.5f);
        drone.Shatter();
        EXPECT_FALSE(drone.IsInitialized());
        play.Frame();
        EXPECT_FALSE(reference);
    }
    EXPECT_EQ(deaths, 8);
    EXPECT_GT(pool.ActiveCount(), 100);
    ASSERT_GE(Fragments().size(), 8u);
    EXPECT_LE(Fragments().size(), 30u);
    for (VoxelWorld* piece : Fragments())
        EXPECT_EQ(piece->Object().Layer(), KorvaneLayers::Fragment);
    play.Seconds(31);
    EXPECT_EQ(Fragments().size(), 0u);
    EXPECT_EQ(pool.ActiveCount(), 0);
}

TEST(Breaking, ABrokenCoreThatHoldsOnlyTellsOfIt)
{
    Play play;
    VoxelWorld& core = Drone(6, 4);
    core.HoldWhenBroken = true;
    int deaths = 0;
    core.CoreDestroyed.Add([&](VoxelWorld&, Vec3) { ++deaths; });
    core.Shatter();
    core.CheckSupport(true);
    EXPECT_EQ(deaths, 1);
    EXPECT_EQ(core.SolidCount, 216);
}

TEST(Breaking, OnlyTheNewestWreckageStays)
{
    Play play;
    std::vector<Ref<SceneObject>> wrecks;
    for (int i = 0; i < FragmentKillZone::MaxCombatFragments + 1; ++i) {
        auto& object = SceneObject::Create("Wreck");
        auto& zone = object.Add<FragmentKillZone>();
        zone.RegisterCombatFragment();
        zone.RegisterCombatFragment();
        wrecks.push_back(object);
    }
    play.Frame();
    EXPECT_FALSE(wrecks[0]);
    EXPECT_TRUE(wrecks[1]);
    play.Seconds(29.6f);
    EXPECT_NEAR(wrecks[1]->Pose().LocalScale().x, 0.6f, 0.05f);
    auto& fade = wrecks[1]->Add<FragmentGlowFade>();
    fade.CancelAndRestore();
    play.Seconds(1);
    EXPECT_FALSE(wrecks[2]);
    ASSERT_TRUE(wrecks[1]);
    EXPECT_EQ(wrecks[1]->Pose().LocalScale().x, 1);
}

TEST(Breaking, ABridgeHoldsUntilASliceGivesWay)
{
    Play play;
    VoxelWorld& bridge = SolidBox({40, 4, 10});
    bridge.AnchorBothEnds(0, 4);
    const auto thin = [&](int keep) { // cells left in the middle slice
        std::vector<Int3> cells;
        for (int i = keep; i < 40; ++i)
            cells.push_back({20, i % 4, i / 4});
        bridge.RemoveCells(cells);
        bridge.CheckSupport(true);
    };
    thin(11);
    EXPECT_EQ(bridge.SolidCount, 1600 - 29);
    thin(10); // a quarter of the cross-section
    EXPECT_EQ(bridge.SolidCount, 2 * 4 * 40);
    EXPECT_EQ(Fragments().size(), 3u); // the slice and both halves
}

TEST(Breaking, PartsBuiltBesideTheMainBodyAreTied)
{
    Play play;
    struct Case {
        int cells, gap;
        bool tied;
    };
    for (const auto [cells, gap, tied] : {Case{7, 1, true}, {7, 2, true}, {7, 3, false}, {6, 1, false}}) {
        auto& world = SceneObject::Create("Beam").Add<VoxelWorld>();
        world.Init({20, 12, 6}, Connectivity::None);
        for (int x = 0; x < 20; ++x)
            for (int y = 8; y < 12; ++y)
                world.SetRaw(x, y, 0, VoxelType::Concrete);
        for (int x = 0; x < cells; ++x)
            world.SetRaw(x, 9, gap + 1, VoxelType::Slate);
        world.HangFromTop(2);
        EXPECT_EQ(world.CountType(VoxelType::Slate), cells + (tied ? gap : 0));
        world.CheckSupport(true);
        EXPECT_EQ(world.CountType(VoxelType::Slate) > 0, tied);
        world.Object().DestroyNow();
    }
}

TEST(Breaking, DeferredWorldsResolveOneAFrame)
{
    Play play;
    std::vector<VoxelWorld*> towers;
    for (int i = 0; i < 2; ++i) {
        towers.push_back(&SolidBox({3, 40, 3}, Connectivity::Ground));
        towers[i]->Pose().SetPosition({i * 100.0f, 0, 0});
        EXPECT_GT(towers[i]->CarveSphere(towers[i]->VoxelCenterWorld({1, 10, 1}), 0.6f, {.deferConnectivity = true}), 0);
    }
    EXPECT_GT(towers[0]->SolidCount, 300);
    play.Frame();
    EXPECT_LT(towers[0]->SolidCount, 300);
    EXPECT_GT(towers[1]->SolidCount, 300);
    play.Frame();
    EXPECT_LT(towers[1]->SolidCount, 300);
}

TEST(Breaking, CountsStayTrueUnderAnyMistreatment)
{
    Play play;
    SceneObject::Create("Pool").Add<FX::VoxelDebrisPool>();
    Random dice(3);
    const auto somewhere = [&] { return Vec3{dice.Range(0.0f, 24.0f), dice.Range(0.0f, 5.0f), dice.Range(0.0f, 24.0f)}; };
    for (int i = 0; i < 25; ++i) {
        const auto rule = static_cast<Connectivity>(i % 6);
        VoxelWorld& world = rule == Connectivity::Core
                                ? Drone(12, 15)
                                : SolidBox({dice.Range(8, 24), dice.Range(8, 24), dice.Range(8, 24)}, rule);
        if (rule == Connectivity::Core)
            world.BreakApartOnDeath();
        if (rule == Connectivity::Span)
            world.AnchorBothEnds(0, 2);
        world.Pose().SetPose({i % 5 * 5.0f, 0, i / 5 * 5.0f}, dice.Rotation());
        world.CoreDestroyed.Add([](VoxelWorld&, Vec3 at) { VoxelWorld::CarveAll(at, 1, {}); }); // dies with a bang
    }
    for (int round = 0; round < 400; ++round) {
        CarveRules rules;
        rules.deferConnectivity = dice.Chance(0.3f);
        rules.hardnessCap = dice.Chance(0.5f) ? 1 : Inf;
        const auto weapon = static_cast<ShotKind>(dice.Range(0, 5));
        rules.shot = {weapon, dice.Value()};
        if (dice.Chance(0.2f))
            VoxelWorld::MeltAll(somewhere(), 1, 0.1f, rules);
        else if (dice.Chance(0.5f))
            VoxelWorld::CarveAll(somewhere(), dice.Range(0.1f, 1.2f), rules);
        else
            VoxelWorld::CarveCapsuleAll(somewhere(), somewhere(), 0.2f, rules);
        if (round % 4 == 0)
            play.Frame();
        for (const Ref<VoxelWorld>& world : VoxelWorld::All)
            ASSERT_EQ(world->SolidCount, Recount(*world)) << world->Object().Name() << " in round " << round;
    }
}
