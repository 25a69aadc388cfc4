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

const Hall& HallOf(const Report& R) { return R.variant == 2 ? TurbineBasilica : R.variant == 3 ? SphereRotunda : FusionHall; }

void BeginMission(SceneObject& root, const std::shared_ptr<Report>& R, ExitPortal& portal, bool campaignMode)
{
    constexpr float SecondsWithoutRoute = 90;
    if (campaignMode)
        R->core->Destroyed.Add([](ReactorCore&) { CampaignRunState::Ensure().defeatedBosses.insert("FUSION_CORE"); });

    const VaultBranches::Layout& layout = R->layout;
    const bool hasRoute = layout.escapeRoute.size() >= 2;
    auto& mission = root.Add<MissionController>();
    mission.Init(R->core.Get(), &portal, R->alarmLamps, R->dronesSpawned, hasRoute ? layout.EscapeSeconds() : SecondsWithoutRoute,
                 HallOf(*R).name);
    if (hasRoute) {
        mission.SetLongEscape();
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
    const Hall& hall = HallOf(R);
    air.ambient = hall.ambient;
    SpotLight& key = hall.light(root, R);
    hall.shell(root, R);
    hall.ceiling(root, R);
    BuildVault(root, R);
    if (campaignMode)
        BuildCampaignArrivalBay(root, R);
    BuildSpire(root, R, campaignMode);
    hall.interior(root, R);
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
