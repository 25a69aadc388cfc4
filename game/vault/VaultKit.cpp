#include "game/vault/VaultKit.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/branches/PulseLight.h"
#include "game/building/BuildingKit.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/finale/VaultPart.h"
#include "game/power/FacilityEmergency.h"

namespace Korvane::Monuments::AncientFusionVaultBuilder {

using Voxels::VoxelType;
using Voxels::VoxelWorld;
using namespace Styles;

VoxelWorld* Make(SceneObject& root, Report& R, const MonumentKit& kit, Vec3 pos, Quat rot, float vs, bool aligned,
                 unsigned traits)
{
    constexpr float ShaderJitter = 1, Weathering = 0.45f;
    const double began = Time::Real();
    VoxelWorld* world = kit.BuildWorld(root, pos, rot, vs, aligned, false, MonumentKit::MostVoxels, ShaderJitter, Weathering);
    if (!world)
        return nullptr;
    Record(R, *world, world->Object().Name(), static_cast<int64_t>(1000 * (Time::Real() - began)), aligned);
    if (traits)
        Gameplay::VaultPart::Mark(*world, traits);
    return world;
}

void Record(Report& R, const VoxelWorld& world, std::string name, int64_t ms, bool aligned)
{
    R.worlds.push_back(WorldStat::Of(world, std::move(name), ms, aligned, CollectFaceStats));
}

PointLight& AddLight(SceneObject& root, Report& R, const std::string& name, Vec3 pos, Color color, float intensity, float range,
                     bool alarm)
{
    PointLight& light = Building::AddLight(root, name, pos, color, intensity, range);
    ++R.lights;
    if (alarm)
        R.alarmLamps.Add(light);
    return light;
}

SpotLight& AddSpot(SceneObject& root, Report& R, const std::string& name, Vec3 pos, Vec3 dir, Color color, float intensity,
                   float range, float spotAngle, bool shadows, bool alarm)
{
    constexpr float InnerShare = 0.55f; // of the cone: beyond it the light fades
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPose(pos, LookRotation(dir));
    auto& light = object.Add<SpotLight>();
    light.color = color;
    light.intensity = intensity;
    light.range = range;
    light.outerAngle = spotAngle;
    light.innerAngle = InnerShare * spotAngle;
    light.shadows = shadows;
    ++R.lights;
    if (alarm)
        R.alarmLamps.Add(light);
    return light;
}

float Fill(float intensity, float keep) { return Facility::FacilityEmergency::Dark() ? intensity * keep : intensity; }

void Beacon(SceneObject& root, Report& R, const std::string& name, Vec3 pos, Quat rot)
{
    using enum Gameplay::UlmecTier;
    constexpr float HighUp = 80; // there the stronger ones live

    MonumentKit kit(name + " (0.25 m)");
    kit.Box({0, 0, -0.5f}, NoTurn, {1.3f, 1.7f, 0.2f}, Plate)
        .Frame(Zero, NoTurn, {1.2f, 1.6f, 0.3f}, {0.75f, 1.15f}, Plate)
        .Box({0, 0, -0.1f}, NoTurn, {0.75f, 1.15f, 0.2f}, Glow(VoxelType::SpawnerRed))
        .Box({0, 1.85f, 0.15f}, NoTurn, {1.4f, 0.25f, 0.65f}, Plate);
    VoxelWorld* world = Make(root, R, kit, pos, rot, 0.25f, true);
    if (world) {
        world->EmissionScale = 2.2f;
        world->MarkAllDirty();
        world->RebuildDirtyNow();
    }

    const Vec3 out = rot * Forward;
    PointLight& light = AddLight(root, R, "Spawner Light", pos + 1.6f * out, Crimson, 6.5f, 12);
    light.Object().Add<PulseLight>();
    R.beacons.push_back(pos);
    Gameplay::UlmecSpawnerBeacon::Attach(world, &light, pos + 1.2f * out, out,
                                         pos.y > HighUp ? std::vector{Stalker, Sentinel} : std::vector{Scout, Stalker});
}

void Glitching(VoxelWorld* world)
{
    if (!world)
        return;
    world->TechGlitch = true;
    world->MarkAllDirty();
    world->RebuildDirtyNow();
}

void Falls(VoxelWorld* world, SceneObject& root, int from)
{
    if (!world)
        return;
    world->CollapsesInStages = true;
    const std::vector<SceneObject*>& children = root.Children();
    for (size_t i = from; i < children.size(); ++i)
        world->Carries.push_back(*children[i]);
}

/// Lowers parts that meet the ceiling by one cell, in charcoal: in one plane, the two surfaces would flicker.
bool StepDownCeilingInterface(VoxelWorld* world, float ceilingY)
{
    if (!world || !world->IsInitialized())
        return false;
    const int layer = Round(world->Pose().PointToLocal({0, ceilingY, 0}).y / world->VoxelSize());
    if (layer <= 1 || layer >= world->Dims.y)
        return false;
    bool changed = false;
    for (int z = 0; z < world->Dims.z; ++z)
        for (int x = 0; x < world->Dims.x; ++x)
            if (world->Get(x, layer, z) != VoxelType::Air && world->Get(x, layer - 1, z) == VoxelType::Air) {
                world->SetRaw(x, layer - 1, z, VoxelType::Charcoal);
                changed = true;
            }
    return changed;
}

void RimFloods(SceneObject& root, Report& R)
{
    constexpr Vec3 Target{2, 118, 0};
    for (int i = 0; i < 4; ++i) {
        const Vec3 pos = 40.0f * Dir(45 + 90.0f * i) + Vec3{0, 137, 0};
        AddSpot(root, R, "Rim Flood", pos, Target - pos, IceBlue, 1800, 90, 16, false, true);
    }
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
