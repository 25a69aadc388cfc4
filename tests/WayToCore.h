#pragma once
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/FortressPlan.h"
#include "game/fortress/GeneratedLayout.h"
#include "game/levels/SandboxBootstrap.h"
#include "tests/AirWay.h"
#include "tests/ScriptedPilot.h"

namespace Korvane {

/// The way through the current generated facility, from its gate into the chamber of its core, as if all doors were open.
inline std::vector<ScriptedPilot::Stop> WayToCore()
{
    using namespace Facility;
    const LevelOrder& order = FindFirst<Sandbox::SandboxBootstrap>()->order;
    const GenLevel plan = GeneratedLayout::Generate(CampaignFacilityBuilder::LevelSeed(order), order.sector);
    SeededStream dice(1);
    WeakWalls weakWalls;
    const auto layout = FortressPlan::Make(plan, dice, weakWalls);
    const GenRoom& chamber = plan.rooms[plan.cpu];
    const Vec3 middle = chamber.box.Center();
    Vec3 inside = middle;
    for (const GenLink& link : plan.links)
        if (link.b == plan.cpu)
            inside = link.doorCenter + Normalised(Vec3{middle.x, link.doorCenter.y, middle.z} - link.doorCenter) * 9.0f;
    constexpr float Clearance = 1.7f;
    constexpr size_t Stride = 5;
    std::vector<ScriptedPilot::Stop> way;
    const std::vector<Vec3> air = AirWay(layout.boxes, CampaignFacilityBuilder::SpawnPosition, inside, Clearance);
    for (size_t i = 0; i < air.size(); i += Stride)
        way.push_back({air[i], 3});
    way.push_back({inside, 4});
    return way;
}

} // namespace Korvane
