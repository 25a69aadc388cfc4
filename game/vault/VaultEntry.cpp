#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/LootSpot.h"
#include "game/campaign/SectorGate.h"
#include "game/finale/VaultPart.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/vault/VaultKit.h"
#include "game/vault/VaultStages.h"

// Where pilots come in: through a tunnel in the hall's wall, or in the campaign from the gauntlet, high above the ceiling or on
// the ring of branches.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Gameplay;

namespace {

constexpr Vec3 BayArrival{0, 179.5f, -52};

/// For a pilot who comes from the gauntlet: weapons, and the way back behind.
void LinkToGauntlet(SceneObject& root, Vec3 at, Vec3 facing, Vec3 armory)
{
    LootSpot::CreateArmory(root, armory, "fusion_armory_arrival", Weapons::UpgradeId::Rail);
    CampaignSpawnPoint::Create(root, "from_gauntlet_top", at, LookRotation(facing));
    SectorGate::Create(root, at - 5.5f * facing, facing,
                       {.sceneName = "CampaignGauntlet",
                        .targetSpawnId = "from_vault_top",
                        .label = "RETURN TO BREACH GAUNTLET",
                        .isReturnGate = true});
}

} // namespace

bool OnRing(const Report& R) { return R.layout.hasArrival; }
Vec3 ArrivalPoint(const Report& R) { return OnRing(R) ? R.layout.arrival : BayArrival; }

void BuildEntry(SceneObject& root, Report& R)
{
    constexpr auto Walls =
        MonumentKit::Style::Make(MonumentPattern::Slits, Voxels::VoxelType::MonolithSteel, Voxels::VoxelType::AccentStrip,
                                 Voxels::VoxelType::Obsidian, Voxels::VoxelType::Slate, 2);
    MonumentKit kit("Entry Tunnel (0.25 m)");
    kit.Box({0, 35, -94.75f}, NoTurn, {7, 1, 11.25f}, Styles::Plate)
        .Box({0, 45, -94.75f}, NoTurn, {7, 1, 11.25f}, Styles::Plate)
        .Box({6, 40, -94.75f}, NoTurn, {1, 4, 11.25f}, Walls)
        .Box({-6, 40, -94.75f}, NoTurn, {1, 4, 11.25f}, Walls)
        .Box({0, 40, -105}, NoTurn, {5, 4, 1}, Styles::Mass);
    if (const auto* tunnel = Make(root, R, kit, Zero, NoTurn, 0.25f, false))
        VaultPart::Mark(*tunnel, VaultPart::Outer);

    constexpr Color LampColor{0.75f, 0.82f, 1, 1}; // cool and bright enough to see walls by: here a pilot looks around first
    const auto lamp = [&](float z, float intensity, float range) {
        Facility::PropFillLightCuller::Register(AddLight(root, R, "Tunnel Lamp", {0, 41.5f, z}, LampColor, intensity, range));
    };
    lamp(-101, 16, 14);
    lamp(-90, 12, 13);
}

void BuildCampaignArrivalBay(SceneObject& root, Report& R)
{
    MonumentKit kit("Collector Arrival Bay (0.5 m)");
    kit.Box({0, 181, -55.75f}, NoTurn, {8.5f, 8, 8.25f}, Styles::WallBays(5))
        .Box({0, 180.5f, -53.5f}, NoTurn, {5, 4.5f, 6.5f}, Styles::Plate, MonumentKit::NoClip, MonumentKit::Op::Subtract);
    if (const auto* bay = Make(root, R, kit, Zero, NoTurn, 0.5f, false))
        VaultPart::Mark(*bay, VaultPart::Outer);
    AddLight(root, R, "Arrival Bay Light", {0, 184, -54}, IceBlue, 22, 22);
    if (!OnRing(R))
        LinkToGauntlet(root, BayArrival, Forward, {-2.6f, 179.2f, -50.5f});
}

void BuildRingArrival(SceneObject& root, Report& R)
{
    const Vec3 at = R.layout.arrival, facing = R.layout.arrivalFacing;
    LinkToGauntlet(root, at, facing, at + 1.5f * facing - 2.6f * glm::cross(Up, facing) - 0.3f * Up);
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
