#include "game/levels/LevelBuilders.h"

#include "engine/core/Log.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/caves/TunnelBuilder.h"
#include "game/city/FloatingCityBuilder.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/CampaignGauntletBuilder.h"
#include "game/hive/CampaignHiveBuilder.h"
#include "game/monuments/CampaignHubBuilder.h"
#include "game/monuments/MonumentGardenBuilder.h"
#include "game/range/SandboxBuilder.h"
#include "game/vault/AncientFusionVaultBuilder.h"

namespace Korvane::Levels {
namespace {

double Millions(int64_t cells) { return static_cast<double>(cells) / 1e6; }
const char* YesNo(bool on) { return on ? "True" : "False"; }

void Vault(SceneObject& root, const LevelOrder& order, const char* name, bool campaign)
{
    const auto built = Monuments::AncientFusionVaultBuilder::BuildAll(root, order, campaign);
    Log::Info("{} seed {} built in {} ms: {} voxel worlds, {:.1f}M voxels, {:.0f}k + {:.0f}k static triangles, {} lights, "
              "{} drones, {} branches, {} shards, {} sector gates",
              name, order.seed, built->totalMs, built->worlds.size(), Millions(built->TotalVoxels()),
              built->TotalTriangles() / 1e3, built->staticTriangles / 1e3, built->lights, built->dronesSpawned,
              built->layout.branches.size(), built->shards, built->gates);
}

} // namespace

void Build::BlastRange(SceneObject& root, const LevelOrder&) { Sandbox::SandboxBuilder::BuildAll(root); }

void Build::Cave(SceneObject& root, const LevelOrder& order)
{
    const auto built = Sandbox::TunnelBuilder::BuildAll(root, order.seed);
    Log::Info("Cave seed {}: {}x{}x{} voxels, path {:.0f} m, {} drones ({} reactor guards), {} formations, {} beacons, "
              "vault={}, shortcut={}, reactor={}",
              order.seed, built.dims.x, built.dims.y, built.dims.z, built.pathLength, built.drones.size(), built.guards,
              built.formations, built.beacons, YesNo(built.hasVault), YesNo(built.hasShortcut), YesNo(built.hasReactor));
}

void Build::SandboxFacility(SceneObject& root, const LevelOrder& order)
{
    const auto built = Facility::FacilityBuilder::BuildAll(root, order.seed);
    Log::Info("Facility seed {}: {}x{}x{} voxels ({:.1f}M, attempt {}), path {:.0f} m, {} rooms, {} drones ({} reactor guards), "
              "{} pillars, {} catwalks, {} lights, {} beacons, bulkhead={}, grate={}, shortcut={}",
              order.seed, built.dims.x, built.dims.y, built.dims.z, Millions(built.VoxelCount()), built.attempts,
              built.pathLength, built.rooms.size(), built.drones.size(), built.guards, built.pillars, built.catwalks,
              built.lights, built.beacons, YesNo(built.hasBulkhead), YesNo(built.hasGrate), YesNo(built.hasShortcut));
}

void Build::MonumentGarden(SceneObject& root, const LevelOrder&)
{
    const auto built = Monuments::MonumentGardenBuilder::BuildAll(root);
    Log::Info("Monument Garden built in {} ms: {} voxel worlds, {:.1f}M voxels, {} horizon silhouettes ({} ms)", built.totalMs,
              built.worlds.size(), Millions(built.TotalVoxels()), built.silhouettes, built.silhouetteMs);
}

void Build::FusionVault(SceneObject& root, const LevelOrder& order) { Vault(root, order, "Ancient Fusion Vault", false); }
void Build::FusionCore(SceneObject& root, const LevelOrder& order) { Vault(root, order, "Campaign Fusion Core", true); }

void Build::Hub(SceneObject& root, const LevelOrder& order)
{
    Monuments::CampaignHubBuilder::BuildAll(root, order);
    Log::Info("Campaign Hub seed {} built.", order.seed);
}

void Build::Facility(SceneObject& root, const LevelOrder& order)
{
    const auto built = Korvane::Facility::CampaignFacilityBuilder::BuildAll(root, order);
    Log::Info("Campaign Facility seed {}: {:.1f}M voxels, {} rooms, {} drones, {} lights", order.seed,
              Millions(built.VoxelCount()), built.rooms.size(), built.drones.size(), built.lights);
}

void Build::Gauntlet(SceneObject& root, const LevelOrder& order)
{
    const auto built = Korvane::Facility::CampaignGauntletBuilder::BuildAll(root, order);
    Log::Info("Campaign Gauntlet seed {}: {:.1f}M voxels, {} drones, {} lights", order.seed, Millions(built.VoxelCount()),
              built.drones.size(), built.lights);
}

void Build::Hive(SceneObject& root, const LevelOrder& order)
{
    Monuments::CampaignHiveBuilder::BuildAll(root, order);
    Log::Info("Campaign Hive seed {} built.", order.seed);
}

void Build::FloatingCity(SceneObject& root, const LevelOrder& order)
{
    const auto built = Monuments::FloatingCityBuilder::BuildAll(root, order);
    Log::Info(
        "FloatingCity built in {} ms: {} worlds, {:.1f}M voxels ({:.1f} MB), {} greeble/window islands, {} red beacons, "
        "{} factory props, {} int / {} ext fuel pods, {} forest domes, {} crane domes, {} virus nodes, {} detachable platforms",
        built.buildMs, built.worlds.size(), Millions(built.TotalVoxels()), Millions(built.StorageBytes()),
        built.detailIslandCount, built.redBeaconCount, built.factoryPropCount, built.interiorVolatileCount,
        built.exteriorVolatileCount, built.forestDomeCount, built.craneDomeCount, built.mission->DomeNodesTotal(),
        built.detachablePlatforms.size());
}

} // namespace Korvane::Levels
