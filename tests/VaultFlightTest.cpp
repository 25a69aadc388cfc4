#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "game/branches/VaultBranches.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/run/CampaignRunState.h"
#include "tests/ScriptedPilot.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Gameplay;
using namespace Korvane::Monuments;

namespace {

/// From the hall or the vault above it to the branch's key, along the planner's way.
std::vector<ScriptedPilot::Stop> WayToKey(const VaultBranches::Branch& b)
{
    constexpr float Corridor = 3;
    std::vector<ScriptedPilot::Stop> way;
    if (b.style == VaultBranchFillJob::StyleFacility) {
        constexpr size_t AfterKeyDoor = 2; // of the beacons: the last ones lead to the machines
        for (size_t i = 0; i + AfterKeyDoor < b.trailCubes.size(); ++i)
            way.push_back({b.trailCubes[i], Corridor});
    } else {
        for (const BranchPrim& leg : b.prims) {
            if (leg.kind != BranchPrim::Hive && leg.kind != BranchPrim::Cave)
                break; // the rest are side ways
            way.push_back({leg.a, leg.ra});
        }
    }
    way.push_back({*b.keySpot, Corridor});
    return way;
}

} // namespace

/// With real enemies, and from the branch's mouth again after each loss. `tools/testflight vault` calls it.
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
        const auto toMouth = [&, mouth = way[0].pos, nose = LookRotation(way[1].pos - way[0].pos)](auto& ship) {
            ship.ResetPose(mouth, nose);
            play.Seconds(0.3f); // its sector wakes
        };
        auto& ship = *FindFirst<Flight::ShipFlightController>();
        toMouth(ship);

        ScriptedPilot pilot(play, ship);
        pilot.begins = toMouth;
        pilot.leash = 15; // beyond it lies another branch
        const float began = Time::Now();
        EXPECT_TRUE(pilot.Fly(way, 5, 300)) << b.name << ": stuck before " << pilot.StuckBefore() << " of " << way.size();
        const float there = Time::Now();
        std::ranges::reverse(way);
        EXPECT_TRUE(pilot.Fly(way, 5, 200)) << b.name << ": no way back";
        fmt::print("{}: {:.0f} s in, {:.0f} s out, {} lost\n", b.name, there - began, Time::Now() - there, pilot.Losses.size());
        pilot.TellLosses();
    }
}
