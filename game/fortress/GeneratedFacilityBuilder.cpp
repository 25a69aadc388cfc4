#include "game/fortress/GeneratedFacilityBuilder.h"

#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/FacilityFurnisher.h"
#include "game/fortress/FortressPlan.h"
#include "game/fortress/GeneratedLayout.h"
#include "game/halls/GiantHallBuilder.h"
#include "game/halls/HallAtmosphere.h"
#include "game/halls/HallCore.h"
#include "game/lamps/TrailBeacon.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using namespace Gameplay;
using FacilityBuilder::FacilityLayout;

namespace {

/// What stands in the cathedral changes with every sector of a planet, and from planet to planet.
CathedralBuilder::CathedralVariant VariantOf(int planet, int sector)
{
    constexpr int First[] = {0, 0, 2, 3};
    return static_cast<CathedralBuilder::CathedralVariant>((First[std::clamp(planet, 0, 3)] + sector - 1) % 4);
}

/// Builds one facility, step by step; each finds what those before it have made.
class Construction {
public:
    Construction(SceneObject& root, int seed, int sector, int campaignPlanet)
        : sector(sector), planet(campaignPlanet), plan(GeneratedLayout::Generate(seed, sector)),
          dice(PairHash(static_cast<uint32_t>(seed), static_cast<uint32_t>(sector) * 977 + 5)),
          layout(FortressPlan::Make(plan, dice, weakWalls)),
          site(root, layout, {plan.cpu, FortressPlan::BalconySeed(seed, sector), VariantOf(planet, sector)})
    {
    }

    FacilityLayout Build()
    {
        FinishGiantHall();
        site.Dress(dice, std::max(planet, 1), sector);
        Furnish();
        LayTrail();
        site.MarkTargets(weakWalls);
        site.Wake();
        layout.movedFromStart = HideFromStart(site.root, layout, CampaignFacilityBuilder::SpawnPosition);
        site.HangDoors();
        site.AddGates(layout.rooms[plan.exit].box);
        site.BeginMission(planet <= 0 ? fmt::format("SECTOR {:02} UNCHARTED FACILITY", sector)
                                      : fmt::format("SECTOR {:02} FACILITY", 3 * planet + sector - 3));
        return std::move(layout);
    }

private:
    void FinishGiantHall()
    {
        constexpr float MouthHalfWidth = 5;
        if (plan.giant < 0)
            return;
        const FacilityBox& hall = layout.rooms[plan.giant].box;
        std::vector<Vec3> mouths;
        for (const GenLink& link : plan.links)
            if (link.a == plan.giant || link.b == plan.giant)
                mouths.push_back(FortressPlan::Mouth(hall, link));
        GiantHallBuilder::Seal(site.shell, hall, mouths, MouthHalfWidth);
        HallAtmosphere::Create(site.root, hall);
        HallCore::Create(site.root, site.shell, hall);
    }

    void Furnish()
    {
        const int toughness = planet < 1 ? 0 : std::min(sector + planet - 1, 3);
        FacilityFurnisher furnisher(site, plan, toughness, dice);
        furnisher.PlaceLocks();
        furnisher.FurnishRooms();
        site.FurnishLater();
        if (!FacilitySite::IsCpuDefeated())
            furnisher.GuardCpu();
    }

    /// A beacon in every doorway of the main way.
    void LayTrail()
    {
        constexpr float Height = 4, BesideDoor = 1.8f;
        SceneObject& trail = SceneObject::Create("Trail Beacons", site.root);
        for (size_t i = 0; i + 1 < plan.path.size(); ++i) {
            const auto link = std::ranges::find_if(
                plan.links, [&](const GenLink& link) { return link.a == plan.path[i] && link.b == plan.path[i + 1]; });
            if (link == plan.links.end())
                continue;
            const int axis = link->Axis();
            Vec3 place = link->doorCenter;
            place.y = link->corridor.min.y + Height;
            if (site.shell.ContainsSolidAtWorld(place))
                place[axis] += layout.rooms[link->a].box.Center()[axis] < place[axis] ? -BesideDoor : BesideDoor;
            Sandbox::TrailBeacon::Create(trail, place, static_cast<int>(i), false);
            ++layout.beacons;
        }
    }

    const int sector, planet;
    const GenLevel plan;
    SeededStream dice;
    WeakWalls weakWalls;
    FacilityLayout layout;
    FacilitySite site;
};

} // namespace

int GeneratedFacilityBuilder::LevelSeed(int planetSeed, int bootSeed)
{
    return static_cast<int>(PairHash(static_cast<uint32_t>(planetSeed), static_cast<uint32_t>(bootSeed)) % 0x7FFFFFFE + 1);
}

FacilityLayout GeneratedFacilityBuilder::BuildAll(SceneObject& root, int seed, int sector, int campaignPlanet)
{
    return Construction(root, seed, sector, campaignPlanet).Build();
}

} // namespace Korvane::Facility
