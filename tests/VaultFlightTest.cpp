#include "engine/core/Scenes.h"
#include "game/branches/VaultBranches.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/Approach.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/pilot/ScanTarget.h"
#include "game/run/CampaignRunState.h"
#include "tests/ScriptedPilot.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Gameplay;
using namespace Korvane::Monuments;

namespace {

/// From the hall or the vault above it to where the branch's key hangs, as its planner cut the way.
std::vector<ScriptedPilot::Stop> WayToKey(const VaultBranches::Branch& b)
{
    constexpr float Corridor = 3;
    std::vector<ScriptedPilot::Stop> way;
    if (b.style == VaultBranchFillJob::StyleFacility) {
        constexpr size_t AfterKeyDoor = 2; // of the beacons, the last lead to the machines
        for (size_t i = 0; i + AfterKeyDoor < b.trailCubes.size(); ++i)
            way.push_back({b.trailCubes[i], Corridor});
    } else {
        for (const BranchPrim& leg : b.prims) {
            if (leg.kind != BranchPrim::Hive && leg.kind != BranchPrim::Cave)
                break; // then come its side ways
            way.push_back({leg.a, leg.ra});
        }
    }
    way.push_back({*b.keySpot, Corridor});
    return way;
}

} // namespace

/// Past nothing but rubble and bulkheads, which are marked and can be shot away.
TEST(VaultFlight, MarkersLeadFromTheHallToEachKey)
{
    constexpr int MostBends = 60;
    constexpr float HallHalf = 88, Ceiling = 165; // metres
    constexpr float Beside = 8;                   // from a marked wall's middle to where one flies through
    Play play;
    auto& run = CampaignRunState::Ensure();
    run.StartPlanet(7);
    for (const int sector : {1, 2, 3}) { // each has another hall
        run.PrepareSector(sector);
        Scenes::Load("CampaignFusionCore");
        play.Frames(3);
        ASSERT_EQ(AnchorKey::Active.size(), 3u);
        const auto breaks = [](Vec3 at, Vec3 next) {
            return std::ranges::any_of(ScanTarget::All, [&](const Ref<ScanTarget>& mark) {
                return mark && mark->kind == ScanKind::WeakWall && DistanceToSegment(mark->Position(), at, next) < Beside;
            });
        };
        for (const Ref<AnchorKey>& key : AnchorKey::Active) {
            const Vec3 end = key->Pose().Position();
            Vec3 at{0, 60, 50};
            for (int bend = 0; bend < MostBends && glm::distance(at, end) > 1; ++bend) {
                const Vec3 next = Approach::To(*key, at);
                if (bend == 0 && Physics::Line(at, next, KorvaneLayers::WallMask)) // round what stands in the hall
                    EXPECT_TRUE(glm::length(Vec2{next.x, next.z}) < HallHalf && next.y < Ceiling)
                        << sector << ", " << key->Label();
                else
                    EXPECT_TRUE(!Physics::Line(at, next, KorvaneLayers::WallMask) || breaks(at, next))
                        << sector << ", " << key->Label() << ": rock between " << at.x << ' ' << at.y << ' ' << at.z << " and "
                        << next.x << ' ' << next.y << ' ' << next.z;
                at = next;
            }
            EXPECT_LT(glm::distance(at, end), 1) << sector << ", " << key->Label();
        }
    }
}

/// With real enemies, and from the mouth again after each loss. `tools/testflight vault` calls it.
TEST(VaultFlight, DISABLED_EveryKeyAndBack)
{
    const char *planet = std::getenv("KORVANE_PLANET"), *sector = std::getenv("KORVANE_SECTOR");
    Play play;
    auto& run = CampaignRunState::Ensure();
    run.StartPlanet(planet ? std::atoi(planet) : 7);
    run.PrepareSector(sector ? std::atoi(sector) : 1);
    Scenes::Load("CampaignFusionCore");
    play.Frames(3);
    const LevelOrder& order = FindFirst<Sandbox::SandboxBootstrap>()->order;
    const auto plan = VaultBranches::Plan(Facility::CampaignFacilityBuilder::LevelSeed(order), order.Tier());
    for (const VaultBranches::Branch& b : plan.branches) {
        if (!b.keySpot)
            continue;
        std::vector<ScriptedPilot::Stop> way = WayToKey(b);
        const Quat nose = LookRotation(way[1].pos - way[0].pos);
        run.SaveCheckpoint("CampaignFusionCore", way[0].pos, nose);
        auto& ship = *FindFirst<Flight::ShipFlightController>();
        ship.ResetPose(way[0].pos, nose);
        play.Seconds(0.3f); // its sector wakes

        ScriptedPilot pilot(play, ship);
        pilot.leash = 15; // beyond it lies another branch
        const float began = Time::Now();
        EXPECT_TRUE(pilot.Fly(way, 5, 300)) << b.name << ": stuck before " << pilot.StuckBefore() << " of " << way.size();
        const float there = Time::Now();
        std::ranges::reverse(way);
        EXPECT_TRUE(pilot.Fly(way, 5, 200)) << b.name << ": no way back";
        fmt::print("{}: {:.0f} s in, {:.0f} s out, {} lost\n", b.name, there - began, Time::Now() - there, pilot.Losses.size());
        for (const auto& [by, at, seconds] : pilot.Losses)
            fmt::print("  at {:.0f} {:.0f} {:.0f} to {}, {:.1f} s after it was whole\n", at.x, at.y, at.z, by, seconds);
    }
}
