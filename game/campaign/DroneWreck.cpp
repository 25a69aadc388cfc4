#include "game/campaign/DroneWreck.h"

#include "engine/core/Noise.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/FxSystem.h"
#include "game/pilot/ScanTarget.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelStampLoader.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Gameplay {
namespace {

using Voxels::VoxelWorld;

/// The craft's own model, burnt, with the hole that killed it.
void BuildHull(SceneObject& hull)
{
    const auto model = Voxels::VoxelStampLoader::Load("Stamps/player_ship");
    if (!model)
        return;
    const Vec3 size(model->dims);
    const auto inCrashHole = [&](Vec3 cell) {
        const float away = glm::length(cell - Vec3{0.9f, 0.55f, 0.35f} * size) / (0.36f * size.x);
        return away + 0.35f * Noise::Perlin(0.7f * cell.y + 0.5f * cell.x, 0.5f * cell.z) < 1;
    };
    SceneObject& object = SceneObject::Create("Wreck Voxels", hull);
    object.Pose().SetLocalPosition(-0.5f * model->voxelSize * size);
    auto& world = object.Add<VoxelWorld>();
    world.Init(model->dims, Voxels::Connectivity::None, false, false, model->voxelSize);
    world.SetPassable(true);
    world.ExcludeFromLightBake = world.AmbientOcclusion = world.GreedyMeshing = true;
    world.Weathering = 0.6f;
    world.EmissionScale = 0.12f;
    world.Fill([&](Voxels::ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) { return inCrashHole(Vec3(cell)) ? Voxels::VoxelType::Air : model->At(cell); });
    });
}

} // namespace

DroneWreck& DroneWreck::Spawn(SceneObject& parent, const std::shared_ptr<WreckRecord>& record, Vec3 position)
{
    SceneObject& object = SceneObject::Create("Drone Wreck", parent);
    object.Pose().SetPosition(position);
    auto& wreck = object.Add<DroneWreck>();
    wreck.record = record;
    wreck.hull = SceneObject::Create("Hull", object);
    wreck.hull->Pose().SetLocalRotation(Euler(18, std::fmod(37 * position.x, 360.0f), 34));
    BuildHull(*wreck.hull);
    wreck.glow = object.Add<PointLight>(Beacon, 0, 11);
    wreck.scan = ScanTarget::Attach(object, ScanKind::Vault, "YOUR WRECK", Zero);
    return wreck;
}

DroneWreck* DroneWreck::Nearest(Vec3 from)
{
    DroneWreck* nearest = nullptr;
    float least = INFINITY;
    for (const auto& wreck : All)
        if (const float distance = wreck ? glm::distance(wreck->Pose().Position(), from) : INFINITY; distance < least) {
            nearest = wreck.Get();
            least = distance;
        }
    return nearest;
}

void DroneWreck::Update()
{
    constexpr float BlinkEvery = 1.6f, BlinkSeconds = 0.25f;
    age += Time::Delta();
    hull->Pose().SetLocalRotation(hull->Pose().LocalRotation() * AngleAxis(6 * Time::Delta(), Up) *
                                  AngleAxis(2 * Time::Delta(), Forward));
    glow->intensity = std::fmod(age, BlinkEvery) < BlinkSeconds ? 12 : 2.5f;
    scan->KeepVisible();
    if (PilotDistance() <= CollectRange &&
        !Physics::Line(Pose().Position(), vitals->Pose().Position(), KorvaneLayers::StructureMask))
        Collect();
}

void DroneWreck::Collect()
{
    if (auto* run = CampaignRunState::Instance()) {
        const int missiles = run->RecoverWreck(record);
        if (auto* weapon = vitals->Object().GetInChildren<Weapons::LaserWeapon>(true))
            weapon->AddMissiles(missiles);
        run->Notify("WRECK RECOVERED · WEAPONS RESTORED", Beacon);
    }
    FX::FxSystem::Flash(Pose().Position(), {.color = Beacon, .intensity = 40, .range = 12, .seconds = 0.6f});
    FX::FxSystem::Sparks(Pose().Position(), Up, {.count = 120, .color = Beacon, .speed = {3, 12}, .spread = 1.6f});
    KorvaneAudio::Play2D(SoundId::KeycardPickup);
    Object().Destroy();
}

} // namespace Korvane::Gameplay
