#include "game/vault/AncientFusionVaultBuilder.h"

#include "engine/core/SceneObject.h"
#include "game/building/BareRoom.h"
#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/LootSpot.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/reactor/ReactorCore.h"

namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Gameplay;
using Sandbox::BareRoom;

namespace {

/// A core to blow up, and a way out of its blast.
MissionController& AddCoreMission(SceneObject& root, const BareRoom& room)
{
    constexpr float EscapeSeconds = 90;
    const Facility::AlarmLamps lamps;
    for (PointLight* lamp : root.AllInChildren<PointLight>())
        lamps.Add(*lamp);
    const auto& [min, max] = room.space;
    ReactorCore& core = ReactorCore::Build(root, {SpawnPosition.x, min.y, max.z - 5}, 1);
    ExitPortal& portal = ExitPortal::Create(root, {min.x + 3, SpawnPosition.y, max.z - 2}, Back, 1.5f);
    auto& mission = root.Add<MissionController>();
    mission.Init(&core, &portal, lamps, 0, EscapeSeconds, "FUSION VAULT");
    return mission;
}

/// What links it to the campaign: the pilot comes out of the gauntlet, and leaves with the sector won or lost.
void AddCampaignWays(SceneObject& root, MissionController& mission)
{
    LootSpot::CreateArmory(root, SpawnPosition + Vec3{-3, 0, 2}, "fusion_armory_arrival", Weapons::UpgradeId::Rail);
    CampaignSpawnPoint::Create(root, "from_gauntlet_top", SpawnPosition, NoTurn);
    SectorGate::Create(root, SpawnPosition + Vec3{0, 1, -4}, Forward, "CampaignGauntlet", "RETURN TO BREACH GAUNTLET", 0,
                       "from_vault_top", true);
    mission.SetChamberDoor(SpawnPosition);
    mission.EscapeBegan.Add(MissionController::SealGatesForEscape);
}

} // namespace

// A bare room stands in until the hall's stages are joined here.
std::shared_ptr<Report> BuildAll(SceneObject& root, const LevelOrder&, bool campaignMode)
{
    const BareRoom room = BareRoom::Build(root, campaignMode ? "campaign fusion core" : "ancient fusion vault", SpawnPosition);
    MissionController& mission = AddCoreMission(root, room);
    if (campaignMode)
        AddCampaignWays(root, mission);
    auto report = std::make_shared<Report>();
    report->worlds.push_back(WorldStat::Of(*room.world, "Bare Room", 0, false, false));
    report->lights = room.lights;
    return report;
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
