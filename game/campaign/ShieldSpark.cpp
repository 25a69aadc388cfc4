#include "game/campaign/ShieldSpark.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/render/Light.h"
#include "game/fx/FxSystem.h"
#include "game/fx/GlowPart.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelWorld.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Gameplay {
namespace {

constexpr float Size = 0.28f, Brightness = 3;

} // namespace

ShieldSpark& ShieldSpark::Spawn(Vec3 position)
{
    static const auto Look = FX::KorvaneMaterials::Glow(Energy, 1.85f);
    SceneObject& object = SceneObject::Create("Shield Spark", Voxels::VoxelWorld::FragmentParent.Get());
    object.Pose().SetPosition(position);
    auto& spark = object.Add<ShieldSpark>();
    spark.home = position;
    spark.visual =
        FX::GlowPart{.name = "Glow", .size = Vec3{Size}, .mesh = FX::KorvaneMaterials::UnitSphere()}.AddTo(object, Look).Object();
    spark.glow = object.Add<PointLight>(Energy, Brightness, 5);
    return spark;
}

ShieldSpark& ShieldSpark::Drop(Vec3 position)
{
    ShieldSpark& spark = Spawn(position);
    if (auto* run = CampaignRunState::Instance(); run && run->Active)
        spark.record = run->LeaveSpark(Scenes::Active(), position);
    return spark;
}

ShieldSpark& ShieldSpark::Restore(SceneObject& parent, const std::shared_ptr<SparkRecord>& record)
{
    ShieldSpark& spark = Spawn(record->position);
    spark.Object().SetParent(&parent);
    spark.record = record;
    return spark;
}

ShieldSpark& ShieldSpark::SpawnCache(SceneObject* parent, Vec3 position, float shield)
{
    ShieldSpark& spark = Spawn(position);
    if (parent)
        spark.Object().SetParent(parent);
    spark.shieldAmount = shield;
    spark.hullAmount = 25;
    return spark;
}

void ShieldSpark::HideFor(float seconds)
{
    hiddenFor = seconds;
    visual->SetActive(false);
    glow->SetEnabled(false);
}

void ShieldSpark::Update()
{
    if (!glow->IsEnabled() && age >= hiddenFor) {
        visual->SetActive(true);
        glow->SetEnabled(true);
    }
    const float pulse = 0.75f + 0.25f * std::sin(6 * age);
    visual->Pose().SetLocalScale(Size * pulse);
    glow->intensity = Brightness * pulse;
    if (Float(
            {.reach = attractRange, .contact = collectRange, .fastest = 14, .slowest = 3, .bobHeight = 0.15f, .bobSpeed = 1.7f}))
        Collect();
}

void ShieldSpark::Collect()
{
    vitals->AddShield(shieldAmount);
    vitals->AddHull(hullAmount, false);
    if (auto* weapon = vitals->Object().GetInChildren<Weapons::LaserWeapon>(true))
        weapon->AddMissiles(1);
    if (auto* run = CampaignRunState::Instance())
        std::erase(run->sparks, record);
    FX::FxSystem::Flash(Pose().Position(), {.color = Energy, .intensity = 10, .range = 5, .seconds = 0.25f});
    FX::FxSystem::Sparks(Pose().Position(), Up, {.count = 30, .color = Energy, .speed = {2, 7}, .spread = 1.5f});
    Object().Destroy();
}

} // namespace Korvane::Gameplay
