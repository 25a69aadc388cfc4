#include "game/enemies/EnemyBolt.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/MovingBody.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/blast/Blast.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/StandingSolids.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/BeamVisual.h"
#include "game/fx/FxSystem.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/hazards/PowerTargets.h"
#include "game/pilot/PilotTarget.h"
#include "game/pilot/PlayerVitals.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using FX::FxSystem, FX::KorvaneMaterials::Shared;

namespace {

constexpr int MaxActiveLights = 10;
constexpr size_t MostInAir = 2000; // no level's enemies fire so many, but a match's host may say anything
constexpr int MaxWallCarvesPerFrame = 2;
constexpr float LifeSeconds = 3.5f;
constexpr float BiteMin = 0.24f, BiteMax = 0.664f;    // metres
constexpr float ThickFrom = 0.35f, Thickness = 0.08f; // fiercer bolts don't slip through cracks
constexpr float ThinWithin = 8;                       // metres from the eye
constexpr float ShakesFrom = 0.45f, ShakesWithin = 11;
constexpr Color Plasma{1, 0.2f, 0.04f, 1}, CoreColor{1, 0.78f, 0.55f, 1};

Shared glowMat, coreMat; // of all bolts; each has its own colours on top

/// A frame's walls melt in two places at most, however many bolts strike.
bool MayCarveWall()
{
    static int64_t frame = -1;
    static int carved = 0;
    if (std::exchange(frame, Time::Frame()) != Time::Frame())
        carved = 0;
    return carved++ < MaxWallCarvesPerFrame;
}

void Shake(const SceneObject& craftOrEye, float amount)
{
    if (auto* craft = craftOrEye.GetInParents<Flight::ShipFlightController>())
        craft->AddShake(amount);
}

} // namespace

float EnemyBolt::BiteRadius(float ferocity) { return Lerp(BiteMin, BiteMax, ferocity); }

// ---- The pool -------------------------------------------------------------------------------------------------------

void EnemyBolt::Fire(Vec3 position, Vec3 direction, float speed, float damage, SceneObject* owner, float ferocity,
                     bool precheckedMuzzle)
{
    Fired(position, direction, speed, damage, owner, ferocity);
    if (precheckedMuzzle || !Voxels::VoxelWorld::IsSolidStructureAt(position, 0.04f, owner))
        Idle().Launch(position, Normalised(direction) * speed, damage, owner, ferocity);
}

EnemyBolt& EnemyBolt::Idle()
{
    if (!root) { // a new scene; the old one's bolts and their lights went with it
        root = SceneObject::Create("Enemy Bolts");
        Pool.clear();
        activeLights = 0;
    }
    std::erase(Pool, nullptr);
    const auto idle = std::ranges::find_if(Pool, [](const Ref<EnemyBolt>& bolt) { return !bolt->active; });
    if (idle != Pool.end())
        return **idle;
    if (Pool.size() < MostInAir)
        return Create();
    std::ranges::rotate(Pool, Pool.begin() + 1);
    Pool.back()->Deactivate();
    return *Pool.back();
}

EnemyBolt& EnemyBolt::Create()
{
    if (!glowMat) {
        glowMat = FX::KorvaneMaterials::Beam(Plasma, 7.5f, 1.4f, 0.25f);
        coreMat = FX::KorvaneMaterials::Beam(CoreColor, 13, 3, 0.1f);
        for (const auto& light : {glowMat, coreMat}) // one that misses the eye by a metre would hide all else
            light->Set("_Thin", ThinWithin);
    }
    SceneObject& object = SceneObject::Create("Enemy Plasma Bolt", *root);
    object.SetActive(false);
    auto& bolt = object.Add<EnemyBolt>();
    bolt.streak = FX::BeamVisual::Create(object, "Streak", glowMat, 0.3f, coreMat, 0.08f).FadeTail();
    bolt.streak->Show(true); // as long as the bolt is active
    bolt.glow = object.Add<PointLight>();
    Pool.push_back(bolt);
    return bolt;
}

void EnemyBolt::ClearAll()
{
    for (const Ref<EnemyBolt>& bolt : Pool)
        if (bolt)
            bolt->Deactivate();
}

void EnemyBolt::ResetStatics()
{
    Pool.clear();
    root = nullptr;
    glowMat = coreMat = nullptr;
    activeLights = 0;
}
static const Hooks::Anew atLoad(EnemyBolt::ResetStatics);

void EnemyBolt::Deactivate()
{
    if (!active)
        return;
    active = false;
    if (glow->IsEnabled())
        --activeLights;
    glow->SetEnabled(false);
    Object().SetActive(false);
}

// ---- Flight ---------------------------------------------------------------------------------------------------------

void EnemyBolt::Launch(Vec3 position, Vec3 itsVelocity, float itsDamage, SceneObject* shooter, float itsFerocity)
{
    owner = shooter;
    origin = position;
    velocity = itsVelocity;
    damage = itsDamage;
    ferocity = glm::clamp(itsFerocity, 0.0f, 1.15f);
    life = LifeSeconds;
    active = true;
    SetLook();
    Pose().SetPosition(position);
    PlaceStreak();
    Object().SetActive(true);
}

/// From an orange-red dash to a long magenta lance, so that a pilot sees how dangerous a bolt is.
void EnemyBolt::SetLook()
{
    const float a = std::min(ferocity, 1.0f);
    plasma = a < 0.55f ? Lerp(Color{1, 0.25f, 0.05f, 1}, Color{1, 0.1f, 0.22f, 1}, a / 0.55f)
                       : Lerp(Color{1, 0.1f, 0.22f, 1}, Color{0.95f, 0.14f, 0.72f, 1}, (a - 0.55f) / 0.45f);
    const Color core{1, 0.8f + 0.14f * a, 0.55f + 0.45f * a, 1};
    streakLength = 0.92f + 2.03f * a;
    streak->SetStyle(plasma, 7.2f + 9.3f * a, 0.2f + 0.54f * a, core, 12 + 10 * a, 0.055f + 0.185f * a);
    glow->color = Lerp(plasma, core, 0.25f);
    glow->intensity = 2.8f + 5.4f * a;
    glow->range = 5.2f + 6.3f * a;
    glow->SetEnabled(activeLights < MaxActiveLights);
    activeLights += glow->IsEnabled();
}

void EnemyBolt::Update()
{
    life -= Time::Delta();
    const Vec3 step = velocity * Time::Delta();
    if (const Hit hit = FindImpact(step)) {
        Impact(hit);
        return Deactivate();
    }
    Pose().Translate(step);
    PlaceStreak();
    if (life <= 0)
        Deactivate();
}

void EnemyBolt::PlaceStreak()
{
    const Vec3 at = Pose().Position();
    streak->Set(at - Normalised(velocity) * std::min(streakLength, glm::distance(at, origin)), at);
}

Hit EnemyBolt::FindImpact(Vec3 step) const
{
    const Vec3 from = Pose().Position();
    const float length = glm::length(step);
    QueryFilter filter = KorvaneLayers::EnemyBoltMask;
    filter.backFaces = true;
    filter.ignore = owner.Get();
    const Hit hit = Physics::Ray(from, step, length, filter);
    if (hit || ferocity < ThickFrom)
        return hit;
    QueryFilter solids = StandingSolids(KorvaneLayers::StructureMask, owner.Get());
    solids.backFaces = true;
    return Physics::SphereCast(from, Thickness, step, length, solids);
}

// ---- Impact ---------------------------------------------------------------------------------------------------------

void EnemyBolt::Impact(const Hit& hit)
{
    const float g = Clamp01(ferocity);
    const SceneObject& struck = hit.collider->Object();
    auto* pilot = struck.GetInParents<PlayerVitals>();
    if (!pilot && !struck.GetInParents<PilotTarget>())
        return StrikeWall(hit);
    FxSystem::Flash(hit.point, {.color = plasma, .intensity = 8 + 16 * g, .range = 4 + 5 * g, .seconds = 0.14f + 0.08f * g});
    if (!pilot)
        return; // that pilot's own machine counts the harm
    Shake(struck, 0.1f + 0.36f * ferocity);
    pilot->TakeDamage(damage, origin);
}

void EnemyBolt::StrikeWall(const Hit& hit) const
{
    const float g = Clamp01(ferocity);
    PowerTargets::OnEnemyHit(hit);
    if (MayCarveWall())
        Weapons::Blast::Cut(hit.point, hit.normal, BiteRadius(ferocity), Round(1 + 4 * g), 0);
    FxSystem::Flash(hit.point + hit.normal * 0.3f,
                    {.color = plasma, .intensity = 8 + 18 * g, .range = 4.5f + 5.5f * g, .seconds = 0.15f + 0.1f * g});
    FxSystem::Sparks(hit.point, hit.normal,
                     {.count = Round(10 + 28 * g),
                      .color = plasma,
                      .speed = {3, 9 + 9 * g},
                      .spread = 0.85f + 0.4f * g,
                      .size = 0.9f + 0.7f * g});
    const Camera* eye = ferocity >= ShakesFrom ? Camera::Main() : nullptr;
    const float near = eye ? 1 - glm::distance(eye->Pose().Position(), hit.point) / ShakesWithin : 0;
    if (near > 0)
        Shake(eye->Object(), ferocity * 0.26f * near * near);
}

} // namespace Korvane::Gameplay
