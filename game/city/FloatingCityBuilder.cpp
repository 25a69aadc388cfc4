#include "game/city/FloatingCityBuilder.h"

#include "engine/render/Light.h"
#include "game/building/WorldStat.h"
#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/campaign/MissionController.h"
#include "game/city/CityKit.h"
#include "game/city/FloatingCityAtmosphere.h"
#include "game/city/FloatingCityBlueprint.h"
#include "game/city/FloatingCityDetailSystem.h"
#include "game/city/FloatingCityDomePane.h"
#include "game/city/MountedDetails.h"
#include "game/city/RedBeaconFlasher.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/enemies/VoxelDroneAI.h"

namespace Korvane::Monuments::FloatingCityBuilder {

using Gameplay::FloatingCityMission;
using Gameplay::MissionController;

namespace {

SunLight& AddSun(SceneObject& root, const char* name, Vec3 way, Color color, float intensity, bool shadows)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetRotation(LookRotation(way));
    auto& sun = object.Add<SunLight>();
    sun.color = color;
    sun.intensity = intensity;
    sun.shadows = shadows;
    return sun;
}

void BuildAir(SceneObject& root)
{
    SunLight& sun = AddSun(root, "FloatingCitySun", {-0.35352886f, -0.88382214f, 0.30639166f}, {1, 0.95f, 0.9f, 1}, 1.15f, true);
    AddSun(root, "FloatingCityRim", {0.82076347f, 0.1641527f, -0.54717565f}, {0.62f, 0.74f, 0.92f, 1}, 0.45f, false);
    auto& air = root.Add<FloatingCityAtmosphere>();
    air.keySun = sun;
    air.Apply();
}

void AddDetails(City& city)
{
    if (!city.blueprint)
        return;
    Voxels::VoxelWorld::FlushAllDirtyNow(); // they are mounted on what is solid
    auto& details = FloatingCityDetailSystem::Create(city.root, MountDetails(*city.blueprint), city.detachableRoots);
    city.report.detailSystem = details;
    city.report.detailIslandCount = details.ActiveIslandCount;
    city.report.redBeaconCount = details.RedBeaconIslandCount;
    int number = 0;
    for (const auto& pane : city.blueprint->suspendedPanes)
        FloatingCityDomePane::CreateQuadPane(city.root, fmt::format("SuspendedCranePane_{}", number++), pane.corners,
                                             {pane.normal, pane.normal, pane.normal, pane.normal}, 0.35f);
}

void BeginMission(City& city)
{
    constexpr float EscapeSeconds = 65;
    const int drones = static_cast<int>(city.root.AllInChildren<Gameplay::VoxelDroneAI>(true).size()) +
                       Gameplay::UlmecEnemyFactory::PersistedKillsSkippedInBuild; // fell in an earlier life
    auto& mission = city.root.Add<MissionController>();
    mission.Init(city.mission.baseReactorCore.Get(), city.mission.extractionPortal.Get(), city.lamps, drones, EscapeSeconds,
                 "SPACE ELEVATOR · FLOATING CITY");
    mission.SetLongEscape();
    mission.EscapeBegan.Add([chain = Ref(city.mission)] {
        if (chain)
            chain->OnBaseMeltdownBegan();
    });
}

} // namespace

int64_t Report::TotalVoxels() const
{
    int64_t sum = 0;
    for (const auto& world : worlds)
        sum += world ? int64_t{world->Dims.x} * world->Dims.y * world->Dims.z : 0;
    return sum;
}

int64_t Report::StorageBytes() const
{
    int64_t sum = 0;
    for (const auto& world : worlds)
        sum += world ? static_cast<int64_t>(world->StorageBytes()) : 0;
    return sum;
}

Report BuildAll(SceneObject& parent, const LevelOrder&)
{
    constexpr Vec3 Arrival{52, 16, -72}, Ahead{-52, 2, 72};
    const auto began = Time::Real();
    Report report;
    SceneObject& root = SceneObject::Create("FloatingCity", parent);
    BuildAir(root);
    City city{root, report, root.Add<FloatingCityMission>(), FloatingCityBlueprint::LoadCached()};
    report.mission = city.mission;

    BuildCentralCitadel(city);
    BuildSpireAndMissionCore(city);
    BuildLowerColumnAndCraneDomes(city);
    BuildMainArms(city);
    BuildExtraArms(city);
    AddDetails(city);
    report.redBeaconCount += static_cast<int>(root.AllInChildren<RedBeaconFlasher>(true).size());

    Gameplay::CampaignSpawnPoint::Create(root, "from_hub", Arrival, LookRotation(Ahead));
    BeginMission(city);
    city.mission.CatchUp();
    Voxels::VoxelScene::OnBlastAt.Add(city.mission, FloatingCityDomePane::HandleBlast);
    Voxels::VoxelWorld::FlushAllDirtyNow();
    report.buildMs = MsSince(began);
    return report;
}

} // namespace Korvane::Monuments::FloatingCityBuilder
