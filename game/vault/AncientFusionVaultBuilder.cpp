#include "game/vault/AncientFusionVaultBuilder.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Camera.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/ExtractionDoor.h"
#include "game/campaign/MissionController.h"
#include "game/finale/FusionCoreSever.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/vault/FusionVaultAtmosphere.h"
#include "game/vault/VaultStages.h"

namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Gameplay;
using Facility::CampaignFacilityBuilder::LevelSeed;

namespace {

/// What an uncharted planet's vaults have in common.
uint32_t PlanetHash(int planetSeed) { return static_cast<uint32_t>(planetSeed) * 0x83B58237u + 0x8E62A0B6u; }

int VariantOf(const LevelOrder& order, bool campaignMode)
{
    if (order.variant > 0)
        return std::min(order.variant, 3);
    if (!campaignMode)
        return 1;
    if (order.planetSeed != 0)
        return static_cast<int>((PlanetHash(order.planetSeed) + static_cast<uint32_t>(order.sector)) % 3) + 1;
    return (order.sector + order.planet - 2) % 3 + 1;
}

VaultBranches::Layout PlanBranches(const LevelOrder& order, bool campaignMode)
{
    if (!campaignMode)
        return VaultBranches::Plan(order.seed, 1);
    VaultBranches::Layout layout = VaultBranches::Plan(LevelSeed(order), order.Tier());
    layout.vaultOpenings.push_back({{0, 180.5f, -46}, {5, 4.5f, 2.6f}}); // toward the arrival bay
    return layout;
}

SpotLight& BuildHall(SceneObject& root, Report& R, FusionVaultAtmosphere& air)
{
    if (R.variant == 2) {
        air.ambientSky = {0.08f, 0.13f, 0.14f, 1};
        air.ambientEquator = {0.045f, 0.075f, 0.08f, 1};
        air.ambientGround = {0.02f, 0.035f, 0.04f, 1};
        SpotLight& key = BuildLightingVariant2(root, R);
        BuildShellVariant2(root, R);
        BuildCeilingVariant2(root, R);
        return key;
    }
    if (R.variant == 3) {
        air.ambientSky = {0.15f, 0.2f, 0.27f, 1};
        air.ambientEquator = {0.09f, 0.12f, 0.17f, 1};
        air.ambientGround = {0.035f, 0.045f, 0.065f, 1};
        SpotLight& key = BuildLightingVariant3(root, R);
        BuildShellVariant3(root, R);
        BuildCeilingVariant3(root, R);
        return key;
    }
    SpotLight& key = BuildLighting(root, R);
    BuildShell(root, R);
    BuildCeiling(root, R);
    return key;
}

void BuildFloor(SceneObject& root, Report& R)
{
    if (R.variant == 2) {
        BuildInteriorVariant2(root, R);
        BuildSumpVariant2(root, R);
    } else if (R.variant == 3) {
        BuildInteriorVariant3(root, R);
        BuildSumpVariant3(root, R);
    } else {
        BuildSump(root, R);
    }
}

void BeginMission(SceneObject& root, const std::shared_ptr<Report>& R, ExitPortal& portal, bool campaignMode)
{
    constexpr float SecondsWithoutRoute = 90;
    if (campaignMode)
        R->core->Destroyed.Add([](ReactorCore&) { CampaignRunState::Ensure().defeatedBosses.insert("FUSION_CORE"); });

    const VaultBranches::Layout& layout = R->layout;
    const bool hasRoute = layout.escapeRoute.size() >= 2;
    auto& mission = root.Add<MissionController>();
    mission.Init(R->core.Get(), &portal, R->alarmLamps, R->dronesSpawned, hasRoute ? layout.EscapeSeconds() : SecondsWithoutRoute,
                 VaultSectorName(R->variant));
    if (hasRoute) {
        mission.SetEscapeRoute(layout.escapeRoute);
        if (ExtractionDoor* door = SealDoor(root, layout))
            mission.EscapeBegan.Add([hatch = Ref(door)] {
                if (hatch)
                    hatch->Open();
            });
        mission.EscapeBegan.Add([&root, R, &mission] { Breakout(root, R->layout, mission); });
    }
    if (campaignMode) {
        mission.SetChamberDoor(ArrivalPoint(*R));
        mission.EscapeBegan.Add(MissionController::SealGatesForEscape);
    }
}

} // namespace

const char* VaultSectorName(int variant)
{
    return variant == 2 ? "TURBINE BASILICA" : variant == 3 ? "SPHERE CRADLE ROTUNDA" : "FUSION VAULT";
}

std::shared_ptr<Report> BuildAll(SceneObject& root, const LevelOrder& order, bool campaignMode)
{
    const auto began = Time::Real();
    const auto built = std::make_shared<Report>();
    Report& R = *built;
    R.layout = PlanBranches(order, campaignMode);
    R.variant = VariantOf(order, campaignMode);
    if (R.variant == 2)
        LeadOutOfNave(R.layout);
    // Every other panel with a niche; on half of the uncharted planets it is the others.
    R.beaconAlcoves = campaignMode && order.planetSeed != 0 && PlanetHash(order.planetSeed) & 0x100 ? std::vector{1, 4, 7, 10}
                                                                                                    : std::vector{2, 5, 8, 11};

    auto& air = root.Add<FusionVaultAtmosphere>();
    SpotLight& key = BuildHall(root, R, air);
    BuildVault(root, R);
    if (campaignMode)
        BuildCampaignArrivalBay(root, R);
    BuildSpire(root, R, campaignMode);
    BuildFloor(root, R);
    BuildEntry(root, R);
    BuildBranches(root, R, campaignMode);
    if (campaignMode && OnRing(R))
        BuildRingArrival(root, R);

    MarkTunnelMouths(root, R);
    SolidWalls(root);
    SeatPiecesApart(root);
    SealOpenAir(root, R);
    PlaceVaultConduitCables(root, R);
    SpawnDrones(root, R, campaignMode);

    const Camera* camera = Camera::Main();
    Sandbox::SectorManager::Attach(root).RefreshNow(camera ? camera->Pose().Position() : SpawnPosition);
    constexpr float OnRoute = 4, Alone = 1.5f;
    ExitPortal& portal =
        ExitPortal::Create(root, R.layout.exitPortal, R.layout.exitFacing, R.layout.escapeRoute.size() < 2 ? Alone : OnRoute);
    air.Init(R.core.Get(), &key, R.ventSpots, R.godRays);
    if (R.core)
        BeginMission(root, built, portal, campaignMode);
    air.Apply();
    R.totalMs = MsSince(began);
    return built;
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
