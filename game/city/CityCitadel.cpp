#include "engine/render/Light.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/city/CentralCitadelFill.h"
#include "game/city/CityKit.h"
#include "game/city/FloatingCityCoreBoss.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/facility/FacilityShell.h"
#include "game/facility/FacilityStructures.h"
#include "game/lamps/FacilityLight.h"
#include "game/reactor/ReactorCore.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/HollowCoreUtility.h"

// The citadel: a factory about the city's axis, with the base reactor and its warden in the middle.
namespace Korvane::Monuments::FloatingCityBuilder {

using namespace Gameplay;
using Facility::PropKind;
using Voxels::VoxelWorld;

namespace {

VoxelWorld& BuildBlock(City& city, SceneObject& citadel)
{
    constexpr int Shell = 5; // cells
    SceneObject& object = SceneObject::Create("FloatingCity_CentralCitadel", citadel);
    object.Pose().SetPosition(CentralCitadelFill::Origin);
    auto& block = object.Add<VoxelWorld>();
    block.Init(CentralCitadelFill::Dims, Voxels::Connectivity::None, false, false, 0.25f, true);
    Facility::FacilityBuilder::Finish(block);
    block.Fill(
        [](Voxels::ChunkCells& chunk) {
            chunk.Each([](Int3 cell) {
                return CentralCitadelFill::SampleVoxel(CentralCitadelFill::Origin + (Vec3(cell) + 0.5f) * 0.25f);
            });
        },
        false);
    block.TrimStorage();
    Voxels::HollowCoreUtility::SealHollowCore(block, Shell);
    city.report.worlds.push_back(block);
    city.report.centralCitadelWorld = block;
    return block;
}

void BuildCatwalks(City& city, SceneObject& citadel)
{
    struct Walk {
        Vec3 start;
        float length, width;
    };
    for (const auto& [start, length, width] :
         {Walk{{-16, 5.5f, 7}, 32, 3.5f}, {{-16, 5.5f, -7}, 32, 3.5f}, {{18.5f, -4.25f, -12}, 13, 3}})
        city.report.worlds.push_back(Facility::FacilityStructures::Catwalk(
            citadel, {.start = start, .dir = Right, .length = length, .width = width, .buriedStart = 2, .buriedEnd = 2}));
}

void PlaceReactorAndGuards(City& city, SceneObject& citadel)
{
    constexpr Vec3 Vault{0, -2, 0};
    ReactorCore& reactor = ReactorCore::Build(citadel, {0, -19.5f, 0}, 2.6f);
    reactor.Object().SetName("Central Base Reactor");
    city.report.worlds.push_back(reactor.Object().Get<VoxelWorld>());
    city.mission.SetBaseReactor(reactor, AddShield(citadel, "BaseReactorShield", reactor.Center(), {14, 0.55f, 14}));

    if (auto* warden = UlmecEnemyFactory::Build(citadel, UlmecTier::FusionBoss, {9, -2, 0}, LookRotation(Left))) {
        FloatingCityCoreBoss::Replace(*warden, Vault, 9);
        city.mission.warden = warden->Object().Get<VoxelDroneAI>();
    } else {
        city.mission.BossDefeated = true; // the run has killed it before
    }
    UlmecEnemyFactory::BuildHunter(citadel, UlmecTier::Sentinel, {-24.5f, -8.5f, 0}, NoTurn);
    UlmecEnemyFactory::BuildHunter(citadel, UlmecTier::Stalker, {0, -8.5f, 25}, NoTurn);
}

struct Prop {
    PropKind kind;
    int variant;
    Vec3 floor;
    float yaw = 0;
};
constexpr Prop Machines[]{
    // foundry
    {PropKind::Conveyor, 0, {24.5f, -16, -9}, 90},
    {PropKind::Press, 0, {24.5f, -16, -1.5f}},
    {PropKind::Vat, 0, {24.5f, -16, 6.5f}},
    {PropKind::Gantry, 0, {24.5f, -16, 13}},
    // assembly
    {PropKind::Gantry, 1, {-24.5f, -16, -11}},
    {PropKind::Press, 1, {-24.5f, -16, -3}},
    {PropKind::Conveyor, 1, {-24.5f, -16, 5}, 90},
    {PropKind::HvacBank, 0, {-24.5f, -16, 12.5f}, 90},
    // bridge over the hangar
    {PropKind::HoloConsole, 0, {0, -0.5f, -22.5f}, 180},
    {PropKind::StatusWall, 0, {-17.4f, -0.5f, -25}, 90},
    {PropKind::StatusWall, 0, {17.4f, -0.5f, -25}, 270},
    {PropKind::CryoPod, 0, {-4.5f, -0.5f, -29}},
    {PropKind::CryoPod, 0, {4.5f, -0.5f, -29}},
    {PropKind::EnergyPedestal, 0, {0, -0.5f, -29.2f}},
    // roof
    {PropKind::HvacBank, 0, {27.5f, 14, 0}, 90},
    {PropKind::HvacBank, 0, {-27.5f, 14, 0}, 270},
};
constexpr Prop InteriorVolatiles[]{
    {PropKind::EngineDrum, 0, {21.5f, -16, -13}, 90}, {PropKind::EngineDrum, 0, {-21.5f, -16, 13}, 90},
    {PropKind::FuelTank, 0, {-12, -16, 22.5f}},       {PropKind::FuelTank, 1, {-6, -16, 22.5f}},
    {PropKind::FuelTank, 1, {6, -16, 22.5f}},         {PropKind::FuelTank, 0, {12, -16, 22.5f}},
    {PropKind::FuelTank, 0, {-10, -16, 28}},          {PropKind::FuelTank, 1, {10, -16, 28}},
    {PropKind::EngineDrum, 0, {-3.5f, -16, 28}},      {PropKind::EngineDrum, 0, {3.5f, -16, 28}},
    {PropKind::FuelTank, 0, {-11.5f, -22, -11.5f}},   {PropKind::FuelTank, 1, {11.5f, -22, -11.5f}},
    {PropKind::FuelTank, 1, {-11.5f, -22, 11.5f}},    {PropKind::FuelTank, 0, {11.5f, -22, 11.5f}},
    {PropKind::EngineDrum, 0, {-11, -22, -25}},       {PropKind::EngineDrum, 0, {11, -22, -25}},
};
constexpr Prop ExteriorVolatiles[]{
    {PropKind::FuelTank, 0, {26.5f, 14, -9}},  {PropKind::FuelTank, 1, {26.5f, 14, 9}},
    {PropKind::FuelTank, 1, {-26.5f, 14, -9}}, {PropKind::FuelTank, 0, {-26.5f, 14, 9}},
    {PropKind::FuelTank, 0, {-9, 14, 26.5f}},  {PropKind::FuelTank, 1, {9, 14, 26.5f}},
    {PropKind::FuelTank, 1, {-9, 14, -26.5f}}, {PropKind::FuelTank, 0, {9, 14, -26.5f}},
    {PropKind::EngineDrum, 0, {0, 14, 27.5f}}, {PropKind::EngineDrum, 0, {0, 14, -27.5f}},
    {PropKind::FuelTank, 0, {-15, 24, -15}},   {PropKind::FuelTank, 1, {15, 24, -15}},
    {PropKind::FuelTank, 1, {-15, 24, 15}},    {PropKind::FuelTank, 0, {15, 24, 15}},
};

void PlaceProps(City& city, SceneObject& citadel)
{
    const auto place = [&](std::span<const Prop> props) {
        for (const auto& [kind, variant, floor, yaw] : props)
            PlaceProp(city, citadel, kind, variant, floor, yaw);
        return static_cast<int>(props.size());
    };
    place(Machines);
    city.report.interiorVolatileCount += place(InteriorVolatiles);
    city.report.exteriorVolatileCount += place(ExteriorVolatiles);
}

void BuildMasts(City& city, SceneObject& citadel)
{
    constexpr Vec3 Feet[]{{-32.5f, 14, -20.5f}, {-32.5f, 14, 20.5f}, {32.5f, 14, -20.5f}, {32.5f, 14, 20.5f},
                          {-18.8f, 24, -18.8f}, {18.8f, 24, -18.8f}, {-18.8f, 24, 18.8f}, {18.8f, 24, 18.8f}};
    MonumentKit masts("FloatingCity_CitadelAntennas");
    for (int i = 0; i < 8; ++i) {
        const float height = i < 4 ? 10.5f : 12.5f;
        masts.Box(Feet[i] + Vec3{0, height / 2, 0}, NoTurn, {0.32f, height / 2, 0.32f}, Styles::Steel);
        AddRedBeacon(citadel, fmt::format("CitadelAntennaBeacon_{}", i), Feet[i] + Vec3{0, height + 0.35f, 0}, 0.72f,
                     0.19f * static_cast<float>(i));
    }
    BuildMass(city, citadel, masts, {.wear = false});
    for (const float x : {-15.8f, -7.2f, 7.2f, 15.8f})
        AddRedBeacon(citadel, fmt::format("HangarLipBeacon_{:.0f}", x), {x, -3.2f, -34.2f}, 0.65f, 0.08f * std::abs(x));
}

void LightRooms(City& city, SceneObject& citadel, VoxelWorld& block)
{
    struct RoomLight {
        const char* name;
        Vec3 at, fixture;
        Color color;
        float intensity, range;
    };
    constexpr RoomLight Lights[]{
        {"BossVaultLight_Upper", {0, 14, 0}, {0, 19.5f, 0}, {1, 0.74f, 0.38f, 1}, 68, 52},
        {"BossVaultLight_Mid", {0, 1, 0}, {15.5f, 1, 0}, {0.86f, 0.94f, 1, 1}, 54, 44},
        {"BossVaultLight_Lower", {0, -15, 0}, {0, -21.5f, 0}, {0.25f, 0.88f, 1, 1}, 52, 44},
        {"FoundryLight", {25, 2, 0}, {25, 9.5f, 0}, {1, 0.62f, 0.25f, 1}, 52, 38},
        {"AssemblyLight", {-25, 2, 0}, {-25, 9.5f, 0}, {0.86f, 0.94f, 1, 1}, 48, 38},
        {"RefineryLight", {0, 2, 25}, {0, 9.5f, 25}, {0.3f, 0.95f, 0.78f, 1}, 52, 38},
        {"HangarBridgeLight", {0, 4, -25}, {0, 9.5f, -25}, {0.32f, 0.88f, 1, 1}, 48, 38},
        {"HangarLowerLight", {0, -10, -25}, {0, -1.8f, -25}, {1, 0.72f, 0.35f, 1}, 42, 34},
    };
    for (const auto& [name, at, fixture, color, intensity, range] : Lights) {
        PointLight& light = AddPointLight(citadel, name, at, color, intensity, range);
        Facility::FacilityLight::BindToWorld(&light, &block, fixture, 3);
        city.lamps.Add(light);
    }
}

} // namespace

void BuildCentralCitadel(City& city)
{
    SceneObject& citadel = SceneObject::Create("FloatingCity_CentralCitadelRoot", city.root);
    VoxelWorld& block = BuildBlock(city, citadel);
    BuildCatwalks(city, citadel);
    PlaceReactorAndGuards(city, citadel);
    PlaceProps(city, citadel);
    BuildMasts(city, citadel);
    LightRooms(city, citadel, block);
}

} // namespace Korvane::Monuments::FloatingCityBuilder
