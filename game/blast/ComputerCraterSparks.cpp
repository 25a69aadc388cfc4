#include "game/blast/ComputerCraterSparks.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/blast/WeaponPalette.h"
#include "game/fx/FxSystem.h"

namespace Korvane::Weapons {

using FX::FxSystem;

Vec3 ComputerCraterSparks::Across(Vec3 normal) { return Normalised(ProjectOnPlane(EffectRandom().OnUnitSphere(), normal)); }

void ComputerCraterSparks::Spawn(Vec3 point, Vec3 normal, float radius)
{
    constexpr float SameCrater = 0.5916f; // share of the radius
    std::erase(Active, nullptr);
    const float life = EffectRandom().Range(8.0f, 14.0f);
    for (const auto& spark : Active)
        if (glm::distance(spark->point, point) < SameCrater * radius) {
            spark->life = std::max(spark->life, life);
            return;
        }
    if (Active.size() >= MaxActive)
        return;
    SceneObject& object = SceneObject::Create("ComputerCraterSparks");
    object.Pose().SetPosition(point);
    auto& made = object.Add<ComputerCraterSparks>();
    made.point = point;
    made.normal = normal;
    made.radius = radius;
    made.life = life;
    made.nextSpark = EffectRandom().Range(0.2f, 0.6f);
    Active.push_back(made);
}

void ComputerCraterSparks::Update()
{
    life -= Time::Delta();
    if (life <= 0)
        return Object().Destroy();
    nextSpark -= Time::Delta();
    if (nextSpark > 0)
        return;
    Random& dice = EffectRandom();
    nextSpark = dice.Range(0.25f, 0.8f);
    const int count = dice.Range(2, 5);
    FxSystem::Sparks(point + normal * 0.12f + Across(normal) * (dice.Range(0.3f, 0.95f) * radius), normal,
                     {.count = count, .color = WeaponPalette::Spark, .speed = {1, 3.8f}, .spread = 0.45f});
}

} // namespace Korvane::Weapons
