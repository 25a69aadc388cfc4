#include "game/fortress/GauntletSite.h"

#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/SectorGate.h"
#include "game/facility/DoorPlacement.h"
#include "game/facility/FacilityAbstraction.h"
#include "game/facility/FacilityLighting.h"
#include "game/facility/FacilityShell.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/PropPlan.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/CampaignGauntletBuilder.h"
#include "game/lamps/TrailBeacon.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using namespace Gameplay;
using FacilityBuilder::FacilityLayout;

namespace {

Voxels::VoxelWorld& Carve(SceneObject& root, FacilityLayout& layout)
{
    FacilityStructures::PlanLayoutBoxes(layout);
    layout.Measure();
    return FacilityBuilder::BuildShell(root, layout);
}

/// The place itself, or one beside the machine that stands there.
Vec3 InOpenAir(Vec3 at)
{
    constexpr float Loot = 0.5f, Farthest = 6; // metres
    return Voxels::VoxelWorld::EnsureOpenAir(at, Loot, Farthest);
}

} // namespace

GauntletSite::GauntletSite(SceneObject& root, FacilityLayout& layout, int tier, SeededStream& dice)
    : Site{.root = root, .drones = layout.drones, .pace = 1 + 0.1f * static_cast<float>(std::min(tier - 1, 6))}, layout(layout),
      shell(Carve(root, layout))
{
    FacilityProps::PlanRoomProps(layout, dice);
    FacilityStructures::BuildPlanned(root, layout);
    FacilityAbstraction::BuildIntrusions(root, layout, tier, static_cast<uint32_t>(layout.seed));
    lamps = FacilityLighting::Place(root, shell, layout, CampaignFacilityBuilder::PlanetOf(tier));
    layout.lights = static_cast<int>(lamps.Count());
    PlaceShellDoorLights(root, shell, layout);
    for (const FacilityBuilder::Room& room : layout.rooms)
        if (!room.props.empty())
            FacilityProps::PopulateRoom(root, room, lamps);
}

void GauntletSite::AddTrailBeacon(Vec3 at) { Sandbox::TrailBeacon::Create(root, InOpenAir(at), layout.beacons++, false); }

void GauntletSite::AddShard(Vec3 at) const { Site::AddShard(InOpenAir(at)); }
void GauntletSite::AddCache(Vec3 at) const { Site::AddCache(InOpenAir(at)); }

void GauntletSite::AddWays(Vec3 gateOn, Vec3 back)
{
    AddArmory({3.5f, 3, 3}, "gauntlet_armory_arrival", Weapons::UpgradeId::Cutter);
    CampaignSpawnPoint::Create(root, "from_facility_cpu", CampaignGauntletBuilder::SpawnPosition, NoTurn);
    SectorGate::Create(root, {0, 3.5f, -7.8f}, Forward,
                       {.sceneName = "CampaignFacility",
                        .targetSpawnId = "from_gauntlet_return",
                        .label = "CPU SERVER CATHEDRAL",
                        .isReturnGate = true,
                        .gateId = "cpu_to_gauntlet",
                        .permanentlyDeactivated = true}); // it fell shut behind the pilot
    CampaignSpawnPoint::Create(root, "from_vault_top", Voxels::VoxelWorld::EnsureOpenAir(back, 1, 6), AngleAxis(180, Up));
    SectorGate::Create(
        root, gateOn, Forward,
        {.sceneName = "CampaignFusionCore", .targetSpawnId = "from_gauntlet_top", .label = "ANCIENT FUSION CORE · RING TUNNEL"});
}

} // namespace Korvane::Facility
