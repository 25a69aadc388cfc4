#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "game/blast/Blast.h"
#include "game/campaign/AnchorSocket.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/finale/FusionCoreSever.h"
#include "game/pilot/ScanTarget.h"
#include "game/reactor/ReactorCore.h"
#include "game/vault/VaultStages.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Gameplay;
using namespace Korvane::Voxels;
namespace Vault = Korvane::Monuments::AncientFusionVaultBuilder;

TEST(VaultSpire, EachHallHasItsOwnAndOnlyACampaignLocksIt)
{
    struct Case {
        int variant;
        bool campaign;
        const char* name;
        size_t beacons;
    };
    for (const Case& c : {Case{1, false, "Hanging Ulmec Spire (Blender stamp, 0.5 m)", 3},
                          Case{1, true, "Hanging Ulmec Spire (Blender stamp, 0.5 m)", 5},
                          Case{2, true, "Fusion Core 2 Turbine Spire (Blender stamp, 0.5 m)", 3},
                          Case{3, true, "Final Fusion Core Zelvic Cradle (Blender stamp, 0.5 m)", 3}}) {
        SCOPED_TRACE(fmt::format("{} in {}", c.name, c.campaign ? "a campaign" : "the sandbox"));
        Play play;
        SceneObject& root = SceneObject::Create("Vault");
        Vault::Report R;
        R.variant = c.variant;
        Vault::BuildSpire(root, R, c.campaign);
        play.Frames(2);
        ASSERT_TRUE(R.spireFromStamp && R.core && R.sever);
        EXPECT_EQ(R.worlds.front().name, c.name);
        EXPECT_EQ(R.beacons.size(), c.beacons);
        EXPECT_EQ(R.sever->ClampsIntact(), 4);
        EXPECT_EQ(AnchorSocket::All.size(), c.campaign ? 4u : 0u);

        auto& spire = *R.sever->Object().Get<VoxelWorld>();
        for (const UlmecSpawnerBeacon* beacon : root.AllInChildren<UlmecSpawnerBeacon>())
            EXPECT_FALSE(spire.ContainsSolidAtWorld(beacon->Face())) << "drones come out into its steel";

        spire.CarveSphere(R.core->Center(), 25, {});
        play.Frame();
        EXPECT_EQ(R.core->IsDestroyed, !c.campaign);
    }
}

TEST(VaultSpire, AClampCanBeCutFromOnePlaceByAimingAtItsRemains)
{
    Play play;
    SceneObject& root = SceneObject::Create("Vault");
    Vault::Report R;
    Vault::BuildSpire(root, R, false);
    play.Frame();
    const Vec3 clamp = R.anchors.front(), from = clamp + 9.0f * Normalised(Vec3{clamp.x, 0, clamp.z});
    const auto isThere = [&](const Ref<ScanTarget>& mark) { return mark && glm::distance(mark->Position(), clamp) < 0.1f; };
    const Ref<ScanTarget> mark = *std::ranges::find_if(ScanTarget::All, isThere);
    int shots = 0;
    for (; shots < 60 && mark->IsEnabled(); ++shots) {
        const Vec3 way = Normalised(mark->Standing() - from);
        if (const Hit hit = Physics::Ray(from, way, 30))
            Korvane::Weapons::Blast::Pulse(hit.point, hit.normal, 1.1f, 0, way, {});
        play.Seconds(0.15f);
    }
    EXPECT_LT(shots, 40);
}

TEST(VaultSpire, AClampIsCutByShotsAcrossItsLink)
{
    Play play;
    SceneObject& root = SceneObject::Create("Vault");
    Vault::Report R;
    Vault::BuildSpire(root, R, false);
    play.Frame();
    int shots = 0;
    for (const float aside : {0.0f, -1.2f, 1.2f}) {
        const Vec3 from = R.anchors.front() + Vec3{-15, 0, aside};
        for (Hit hit; shots < 30 && (hit = Physics::Ray(from, Right, 30)); ++shots) {
            Korvane::Weapons::Blast::Pulse(hit.point, hit.normal, 1.1f, 0, Right, {});
            play.Frame();
        }
    }
    EXPECT_GT(shots, 5);
    EXPECT_LT(shots, 15);
    play.Seconds(0.6f);
    EXPECT_EQ(R.sever->ClampsIntact(), 3);
}
