#include "game/building/BuildingKit.h"
#include "game/city/CityKit.h"
#include "game/city/CityPlan.h"
#include "game/city/DetachablePlatform.h"
#include "game/city/FloatingCityBlueprint.h"
#include "game/props/VolatileProp.h"

// What hangs on the arms: platforms on necks that can be shot through, shafts up to the domes, canisters.
namespace Korvane::Monuments::FloatingCityBuilder {

using Facility::PropKind;
using Voxels::VoxelType;
using Voxels::VoxelWorld;

namespace {

/// A short bridge with open sides: floor, roof, and a wall at each end.
VoxelWorld& BuildNeck(City& city, SceneObject& host, const std::string& name, Vec3 localPos)
{
    constexpr Int3 Size{14, 8, 12};
    SceneObject& object = SceneObject::Create(name, host);
    object.Pose().SetLocalPosition(localPos);
    auto& neck = object.Add<VoxelWorld>();
    neck.Init(Size, Voxels::Connectivity::None, false, false, 0.5f);
    neck.AmbientOcclusion = neck.GreedyMeshing = true;
    neck.Fill([=](Voxels::ChunkCells& chunk) {
        chunk.Each([=](Int3 cell) {
            const bool open = cell.z >= 3 && cell.z < Size.z - 3 && cell.y >= 2 && cell.y < Size.y - 2;
            return open ? VoxelType::Air : cell.x % 4 == 0 ? VoxelType::AnchorClamp : VoxelType::PanelLight;
        });
    });
    city.report.worlds.push_back(neck);
    return neck;
}

void HangPlatform(City& city, SceneObject& host, VoxelWorld& neck, SceneObject& outrigger, Vec3 hinge, Vec3 outward)
{
    auto& platform = host.Add<DetachablePlatform>();
    platform.Init(neck, outrigger, hinge, outward);
    city.report.detachablePlatforms.push_back(platform);
}

} // namespace

void BuildDetachablePlatform(City& city, SceneObject& arm, const std::string& tag, Vec3 neckStart, float side)
{
    SceneObject& host = SceneObject::Create("DetachableHost_" + tag, arm);
    host.Pose().SetLocalPosition(neckStart);
    VoxelWorld& neck = BuildNeck(city, host, "Neck_" + tag, {side > 0 ? 0.0f : -7.0f, -2, -3});
    SceneObject& outrigger = SceneObject::Create("OutriggerPlatform_" + tag, host);
    outrigger.Pose().SetLocalPosition({17.5f * side, 0, 0});

    MonumentKit mass("OutriggerMass_" + tag);
    mass.Box(Zero, NoTurn, {9, 1.3f, 10.5f}, Styles::Charcoal)
        .Box({0, -2, 0}, NoTurn, {6.8f, 1, 7.6f}, Styles::Dark)
        .Box({3.8f * side, 3.8f, 1.8f}, NoTurn, {3, 2.8f, 3.2f}, Styles::Dark)
        .Box({3.8f * side, 10.5f, 1.8f}, NoTurn, {0.25f, 3.8f, 0.25f}, Styles::Steel)
        .Tube({-2.8f * side, 1.3f, -3.5f}, {-2.8f * side, 7.2f, -3.5f}, 1.9f, Styles::Steel);
    BuildMass(city, outrigger, mass, {.wear = false});
    PlaceProp(city, outrigger, PropKind::FuelTank, 0, {-3 * side, 1.3f, 3.8f}, 0);
    ++city.report.exteriorVolatileCount;
    AddEmissiveBox(outrigger, "PlatAmber", {6.9f * side, 3.8f, 1.8f}, {0.22f, 1.8f, 2.6f}, SharedAmber());
    AddRedBeacon(outrigger, "PlatformBeacon", {3.8f * side, 14.5f, 1.8f}, 0.75f, 0.5f);
    HangPlatform(city, host, neck, outrigger, host.Pose().PointToWorld({7 * side, 0, 0}),
                 host.Pose().Rotation() * Vec3{side, 0, 0});
}

void BuildWingA2Detachable(City& city)
{
    constexpr Vec3 HostAt{5.2f, -8.2f, CityPlan::Wing.z};
    SceneObject& host = SceneObject::Create("DetachableHost_WingA2", city.root);
    host.Pose().SetPosition(HostAt);
    VoxelWorld& neck = BuildNeck(city, host, "Neck_WingA2", {0, -2, -3});
    SceneObject& wing = SceneObject::Create("OutriggerPlatform_WingA2", host);
    wing.Pose().SetPosition(CityPlan::Wing);

    MonumentKit mass("OutriggerMass_WingA2");
    for (const auto& box : city.blueprint->tier1Boxes)
        if (box.zone == CityPlan::WingZone)
            mass.Box((box.min + box.max) * 0.5f - CityPlan::Wing, NoTurn, (box.max - box.min) * 0.5f, StyleForId(box.styleId));
    BuildMass(city, wing, mass, {.wear = false});
    PlaceProp(city, wing, PropKind::FuelTank, 1, {0, 2.2f, 0}, 0);
    ++city.report.exteriorVolatileCount;
    HangPlatform(city, host, neck, wing, HostAt + Vec3{7, 0, 0}, Right);
    city.detachableRoots.push_back(wing);
}

void BuildAirlockTube(City& city, SceneObject& arm, const std::string& tag, float z, float roofY, float topY)
{
    const float foot = roofY - 1.2f, height = topY - foot;
    if (height < 2)
        return;
    const Vec3 middle{0, foot + height / 2, z};
    MonumentKit tube("AirlockTube_" + tag);
    tube.Box(middle, NoTurn, {4.2f, height / 2, 4.2f}, Styles::Steel)
        .Box(middle, NoTurn, {3.3f, 0.55f * height, 3.3f}, Styles::Dark, MonumentKit::NoClip, MonumentKit::Op::Subtract);
    BuildMass(city, arm, tube, {.wear = false});
}

void SpawnVolatileFuelCanister(City& city, SceneObject& parent, Vec3 floorLocal)
{
    constexpr Int3 Size{10, 14, 10};
    SceneObject& object = SceneObject::Create("FuelCanister (0.25 m)", parent);
    object.Pose().SetLocalPosition(floorLocal - Vec3{1.25f, 0, 1.25f});
    auto& body = object.Add<VoxelWorld>();
    body.Init(Size, Voxels::Connectivity::Core, false, false, 0.25f);
    body.ExtraCoreType = VoxelType::FuelMistGreen;
    body.Fill([](Voxels::ChunkCells& chunk) {
        chunk.Each([](Int3 cell) {
            const float x = static_cast<float>(cell.x) - 4.5f, z = static_cast<float>(cell.z) - 4.5f,
                        out = std::sqrt(x * x + z * z);
            if (cell.y <= 1 || cell.y >= 12)
                return out <= (cell.y <= 1 ? 4.5f : 3.5f) ? VoxelType::Charcoal : VoxelType::Air;
            if (out <= 2.4f)
                return VoxelType::FuelMistGreen;
            const bool hoop = cell.y % 4 == 0 || std::abs(x) < 1;
            return out <= 3.8f && hoop ? VoxelType::ReinforcedMetal : VoxelType::Air;
        });
    });
    Facility::VolatileProp::ArmCanister(body);
    city.report.worlds.push_back(body);
    ++city.report.interiorVolatileCount;
}

} // namespace Korvane::Monuments::FloatingCityBuilder
