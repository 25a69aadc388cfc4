#include "engine/render/Light.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/city/CityKit.h"
#include "game/reactor/ReactorCore.h"

// What stands on the citadel and hangs below it: the spire with the node that must fall first, the column, and the dock from
// which one leaves.
namespace Korvane::Monuments::FloatingCityBuilder {

using namespace Gameplay;

void BuildSpireAndMissionCore(City& city)
{
    BuildWorldFromZone(city, "FloatingCity_SpireShafts", 1, true, {.hollowCore = true});
    BuildWorldFromZone(city, "FloatingCity_SpireDecks", 1, false, {});
    MonumentKit spine("FloatingCity_CommsSpine");
    spine.Box({-2.5f, 166, 2.5f}, NoTurn, {0.9f, 18, 0.9f}, Styles::Dark)
        .Box({-2.5f, 173.5f, 2.5f}, NoTurn, {4.5f, 0.7f, 4.5f}, Styles::Dark);
    BuildMass(city, city.root, spine, {.wear = false});

    ReactorCore& node = ReactorCore::Build(city.root, {-2.5f, 174.3f, 2.5f}, 2);
    node.Object().SetName("ULMEC Transmission Node");
    city.report.worlds.push_back(node.Object().Get<Voxels::VoxelWorld>());
    SceneObject& guards = SceneObject::Create("SpireGuards", city.root);
    city.mission.SetTransmissionNode(node, AddShield(city.root, "ULMECTransmissionShield", node.Center(), {11, 0.45f, 11}),
                                     guards);
    city.lamps.Add(AddPointLight(city.root, "SpireNodeLight", node.Center() + 6.0f * Up, {0.68f, 0.18f, 1, 1}, 25, 42));
}

void BuildLowerColumnAndCraneDomes(City& city)
{
    BuildWorldFromZone(city, "FloatingCity_LowerColumn", 2, true, {.hollowCore = true},
                       Bounds{{-24, -150, -24}, {24, -26.5f, 24}});
    BuildWorldFromZone(city, "FloatingCity_LowerCrossbarWest", 2, false, {}, Bounds{{-45, -85, -16}, {-8, -35, 16}});
    BuildWorldFromZone(city, "FloatingCity_LowerCrossbarSouth", 2, false, {}, Bounds{{-16, -120, -45}, {16, -50, -8}});
    MonumentKit dock("FloatingCity_ElevatorDock");
    dock.Box({0, -58, -24}, NoTurn, {9.5f, 1, 9.5f}, Styles::Steel);
    BuildMass(city, city.root, dock, {.wear = false});

    city.mission.extractionPortal = ExitPortal::Create(city.root, {0, -52, -24.5f}, Back, 4);
    // A pilot who flies into the portal completes the mission at the very gate, so the gate must stay open.
    const auto open = [chain = Ref(city.mission)] {
        const auto* mission = MissionController::Current();
        return !chain || (mission && (mission->CurrentPhase == MissionController::Phase::Escape ||
                                      mission->CurrentPhase == MissionController::Phase::Complete));
    };
    SectorGate::Create(city.root, {0, -52, -26}, Back,
                       {.sceneName = "CampaignHub",
                        .targetSpawnId = "from_floating_city",
                        .label = "SPACE ELEVATOR · RETURN TO HUB",
                        .lockedLabel = "DESTROY BASE REACTOR TO UNLOCK ELEVATOR",
                        .unlockCondition = open,
                        .radius = 4.2f});

    BuildUnderConstructionDome(city, "CraneDome_West", {-32.75f, -72, 0}, 12, 0.8f);
    BuildUnderConstructionDome(city, "CraneDome_South", {0, -107, -32}, 11, -2.1f);
}

} // namespace Korvane::Monuments::FloatingCityBuilder
