#include "engine/core/Scenes.h"
#include "engine/render/Light.h"
#include "game/building/MonumentKit.h"
#include "game/reactor/ReactorCore.h"
#include "game/vault/FusionVaultAtmosphere.h"
#include "game/vault/VaultKit.h"
#include "game/vault/VaultStages.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Monuments;
using Korvane::Voxels::VoxelType;
using Korvane::Voxels::VoxelWorld;

namespace {

constexpr auto Steel = MonumentKit::Style::Make(MonumentPattern::Solid, VoxelType::CoreSteel);

} // namespace

TEST(MonumentKit, ASlantedTubeIsWholeInEveryChunk)
{
    const Play play;
    const Vec3 from{0, 0, 0}, to{40, 31, 23};
    const VoxelWorld* world =
        MonumentKit("Tube").Tube(from, to, 1, Steel).BuildWorld(SceneObject::Create("Level"), Zero, NoTurn, 0.5f, false, false);
    ASSERT_TRUE(world);
    int wrong = 0;
    for (int64_t i = 0; i < static_cast<int64_t>(world->VoxelReader().Length()); ++i) {
        const Int3 cell = world->Coord(i);
        const float distance = DistanceToSegment(world->VoxelCenterWorld(cell), from, to);
        wrong += std::abs(distance - 1) > 0.001f && (world->Get(cell) != VoxelType::Air) != (distance < 1);
    }
    EXPECT_EQ(wrong, 0);
}

TEST(MonumentKit, ABridgeFallsOnceItIsCutThrough)
{
    Play play;
    SceneObject& level = SceneObject::Create("Level");
    VoxelWorld::FragmentParent = level;
    VoxelWorld& bridge = *MonumentKit("Bridge").Box(Zero, {20, 1, 1}, Steel).BuildWorld(level, Zero, NoTurn, 0.5f, false, false);
    bridge.AlwaysResolveConnectivity = true;
    constexpr int Stub = 4, Section = 16; // slices that stay at each end; cells in each
    bridge.AnchorBothEnds(0, Stub);
    const int whole = bridge.SolidCount;

    const int dent = bridge.CarveSphere({-5, 1, 0}, 0.8f, {});
    play.Seconds(1);
    EXPECT_EQ(bridge.SolidCount, whole - dent);

    bridge.CarveSphere({5, 0, 0}, 2.5f, {});
    play.Seconds(1);
    EXPECT_EQ(bridge.SolidCount, 2 * Stub * Section);
}

TEST(VaultHall, EachHasItsNichesAndItsWaysUp)
{
    using namespace AncientFusionVaultBuilder;
    constexpr struct {
        const Hall& hall;
        size_t waysUp;
        float nicheAt; // from the axis
    } Halls[]{{FusionHall, 0, 84}, {TurbineBasilica, 5, 84}, {SphereRotunda, 4, 79.5f}};
    for (const auto& [hall, waysUp, nicheAt] : Halls) {
        SCOPED_TRACE(hall.name);
        const Play play;
        SceneObject& level = SceneObject::Create("Level");
        Report R;
        R.beaconAlcoves = {2, 5, 8, 11};
        R.layout.mouths = {{.panel = 3, .localX = 10, .y = 60, .halfW = 4, .halfH = 4, .round = true}};
        hall.shell(level, R);
        hall.ceiling(level, R);

        ASSERT_EQ(R.bays.size(), 8u);
        EXPECT_EQ(R.beacons.size(), 4u);
        EXPECT_EQ(R.waysUp.size(), waysUp);
        const auto isOpen = [&](Vec3 at) {
            return std::ranges::none_of(level.AllInChildren<VoxelWorld>(),
                                        [&](const VoxelWorld* world) { return world->ContainsSolidAtWorld(at); });
        };
        for (const Bay& bay : R.bays) {
            EXPECT_NEAR(-glm::dot(bay.mouth, bay.inward), nicheAt, 0.01f);
            EXPECT_TRUE(isOpen(bay.mouth - bay.inward * 2.0f));
            EXPECT_FALSE(isOpen(bay.mouth - bay.inward * (91.25f - nicheAt))) << "it leads into the void";
        }
        EXPECT_TRUE(isOpen({88, 60, 10})) << "the mouth of a branch";
        EXPECT_TRUE(isOpen({0, 40, -88})) << "the entry";
        for (const Report::WayUp& way : R.waysUp)
            EXPECT_TRUE(isOpen(way.center + Vec3{3, 5, 0}));
        if (&hall != &FusionHall)
            continue;
        BuildVault(level, R);
        for (const Vec2 vent : Vents)
            EXPECT_TRUE(isOpen({vent.x + 1, 184, vent.y - 1})) << "no light falls through this well";
    }
}

TEST(FusionVaultAtmosphere, SinksWithTheCoreAndLeavesTheWorldAsItWas)
{
    Play play;
    Scenes::Around().fog = true;
    const Color before = Scenes::Around().sky;
    const auto build = [](SceneObject& level) -> SpotLight& {
        auto& air = level.Add<FusionVaultAtmosphere>();
        auto& key = SceneObject::Create("Key", level).Add<SpotLight>();
        key.intensity = 100;
        air.Init(&Korvane::Gameplay::ReactorCore::Build(level, Zero, 1), &key, {}, {});
        return key;
    };
    SceneObject& level = SceneObject::Create("Level");
    const SpotLight& key = build(level);
    const Color lit = Scenes::Around().sky;
    EXPECT_NE(lit, before);
    auto* core = level.GetInChildren<Korvane::Gameplay::ReactorCore>();
    core->Destroyed(*core);
    play.Seconds(3);
    EXPECT_NEAR(key.ShownIntensity(), 30, 0.1f);

    // Rebuilding: the old level sleeps, and the new one is created before the old one is gone.
    level.SetActive(false);
    EXPECT_EQ(Scenes::Around().sky, before);
    EXPECT_TRUE(Scenes::Around().fog);
    SceneObject& next = SceneObject::Create("Next Level");
    build(next);
    level.Destroy();
    play.Frame();
    EXPECT_EQ(Scenes::Around().sky, lit);
    EXPECT_FALSE(Scenes::Around().fog);
}
