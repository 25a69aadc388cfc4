#include "game/fortress/GauntletSite.h"

#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/LootSpot.h"
#include "game/campaign/SectorGate.h"
#include "game/campaign/ShieldSpark.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/facility/DoorPlacement.h"
#include "game/facility/FacilityAbstraction.h"
#include "game/facility/FacilityLighting.h"
#include "game/facility/FacilityShell.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/PropPlan.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/CampaignGauntletBuilder.h"
#include "game/hazards/CrusherPiston.h"
#include "game/hazards/SweepingHazardBeam.h"
#include "game/sectors/TrailBeacon.h"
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

} // namespace

GauntletSite::GauntletSite(SceneObject& root, FacilityLayout& layout, int tier, SeededStream& dice)
    : root(root), layout(layout), shell(Carve(root, layout)), speed(1 + 0.1f * static_cast<float>(std::min(tier - 1, 6)))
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

void GauntletSite::AddCrusher(Vec3 retracted, Vec3 extended, Vec3 size, float cycleSeconds, float phase)
{
    CrusherPiston::Create(root, retracted, extended, size, cycleSeconds / speed, phase);
}

void GauntletSite::AddBeam(Vec3 at, Vec3 direction, Vec3 axis, float degrees, float sweepSpeed, float phase)
{
    SweepingHazardBeam::Create(root, at, direction, axis, degrees, sweepSpeed * speed, phase);
}

void GauntletSite::AddSpawner(Vec3 at, Quat turn, std::vector<Tier> tiers)
{
    UlmecSpawnerBeacon::Create(root, at, turn, &lamps, std::move(tiers));
}

void GauntletSite::AddEnemy(Tier tier, Vec3 at)
{
    UlmecEnemyFactory::Build(root, tier, at, AngleAxis(180, Up));
    layout.drones.push_back(at);
}

void GauntletSite::AddProtector(Tier tier, Vec3 guarded, Vec3 at, Quat turn)
{
    UlmecEnemyFactory::BuildProtector(root, tier, guarded, at, turn);
    layout.drones.push_back(at);
}

void GauntletSite::AddCache(Vec3 at) { ShieldSpark::SpawnCache(&root, at); }

void GauntletSite::AddShard(Vec3 at) { CodeShard::Spawn(root, at); }

void GauntletSite::AddTrailBeacon(Vec3 at) { Sandbox::TrailBeacon::Create(root, at, layout.beacons++, false); }

void GauntletSite::AddWays(Vec3 gateOn, Vec3 back)
{
    LootSpot::CreateArmory(root, {3.5f, 3, 3}, "gauntlet_armory_arrival", Weapons::UpgradeId::Cutter);
    CampaignSpawnPoint::Create(root, "from_facility_cpu", CampaignGauntletBuilder::SpawnPosition, NoTurn);
    SectorGate& closed = SectorGate::Create(root, {0, 3.5f, -7.8f}, Forward, "CampaignFacility", "CPU SERVER CATHEDRAL", 0,
                                            "from_gauntlet_return", true);
    closed.gateId = "cpu_to_gauntlet";
    closed.permanentlyDeactivated = true; // it fell shut behind the pilot
    CampaignSpawnPoint::Create(root, "from_vault_top", Voxels::VoxelWorld::EnsureOpenAir(back, 1, 6), AngleAxis(180, Up));
    SectorGate::Create(root, gateOn, Forward, "CampaignFusionCore", "ANCIENT FUSION CORE · RING TUNNEL", 0, "from_gauntlet_top");
}

} // namespace Korvane::Facility
