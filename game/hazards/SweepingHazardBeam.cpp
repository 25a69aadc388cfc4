#include "game/hazards/SweepingHazardBeam.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Queries.h"
#include "engine/render/Light.h"
#include "engine/render/Texture.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/BeamVisual.h"
#include "game/fx/FxSystem.h"
#include "game/fx/GlowPart.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/pilot/PlayerVitals.h"

namespace Korvane::Gameplay {

using FX::FxSystem;

namespace {

constexpr float Muzzle = 0.7f; // metres from the middle of the turret
constexpr float BurnsWithin = 1.2f, BurnSeconds = 0.32f;

/// A red plate with warning stripes, an eye in its middle.
Color PlateAt(int x, int y)
{
    constexpr Color Dark{0.16f, 0.06f, 0.06f, 1}, Plate{0.55f, 0.08f, 0.05f, 1}, Bright{0.95f, 0.18f, 0.08f, 1},
        Eye{1, 0.48f, 0.16f, 1};
    const int fromMiddle = std::max(std::abs(x - 32), std::abs(y - 32));
    const auto isStripe = [](int at) { return (at >= 6 && at <= 8) || (at >= 55 && at <= 57); };
    if (std::min(x, y) < 4 || std::max(x, y) >= 60)
        return Dark;
    if (fromMiddle < 10)
        return fromMiddle <= 4 ? Eye : Bright;
    if ((x + y) % 10 <= 2 && fromMiddle > 12)
        return Dark;
    return isStripe(x) || isStripe(y) ? Bright : Plate;
}

const std::shared_ptr<Material>& HousingMaterial()
{
    static std::shared_ptr<Material> material;
    if (material)
        return material;
    constexpr int Size = 64;
    std::vector<glm::u8vec4> pixels;
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x)
            pixels.emplace_back(PlateAt(x, y) * 255.0f);
    const auto plate = Texture::Create({Size, Size}, {.smooth = false}, std::as_bytes(std::span(pixels)));
    material = Material::Create("Lit", "M_HazardTurret (runtime)");
    material->Set("_BaseMap", plate);
    material->Set("_EmissionMap", plate);
    material->Set("_EmissionColor", Color{1.1f, 0.25f, 0.1f, 1});
    return material;
}

} // namespace

SweepingHazardBeam& SweepingHazardBeam::Create(SceneObject& parent, Vec3 pos, Vec3 baseDir, Vec3 axis, float angleDeg,
                                               float speed, float phase)
{
    SceneObject& object = SceneObject::Create("Sweeping Hazard Beam", parent);
    object.Pose().SetPosition(pos);
    auto& hazard = object.Add<SweepingHazardBeam>();
    hazard.baseForward = Normalised(baseDir);
    hazard.sweepAxis = Normalised(axis);
    hazard.sweepAngle = angleDeg;
    hazard.sweepSpeed = speed;
    hazard.phaseOffset = phase;

    const FX::GlowPart turret{.name = "Emitter Turret", .size = Vec3{1.1f}};
    turret.AddTo(object, HousingMaterial()).Object().Add<BoxCollider>().Set(Zero, Vec3{1.3f});

    hazard.beam = FX::BeamVisual::Create(object, "Beam", {1, 0.16f, 0.06f, 1}, 4.5f, 0.36f, {1, 0.85f, 0.55f, 1}, 10, 0.11f);
    hazard.beam->Show(true);
    hazard.sparkLight = SceneObject::Create("Impact Light", object).Add<PointLight>(Color{1, 0.22f, 0.08f, 1}, 6, 8);
    return hazard;
}

Vec3 SweepingHazardBeam::Direction() const
{
    return AngleAxis(sweepAngle * std::sin(Time::Now() * sweepSpeed + phaseOffset), sweepAxis) * baseForward;
}

void SweepingHazardBeam::Update()
{
    const Vec3 way = Direction(), from = Pose().Position() + way * Muzzle;
    QueryFilter solids = KorvaneLayers::StructureMask;
    solids.ignore = &Object();
    const Hit hit = Physics::Ray(from, way, maxRange, solids);
    const Vec3 to = hit ? hit.point : from + way * maxRange;
    beam->Set(from, to);
    if (hit) {
        sparkLight->Pose().SetPosition(to - way * 0.2f);
        if (Time::Now() >= nextSparkTime) {
            nextSparkTime = Time::Now() + 0.08f;
            FxSystem::Sparks(to, hit.normal, {.count = 4, .color = {1, 0.35f, 0.1f, 1}, .speed = {2, 7}, .spread = 1.2f});
        }
    }
    Burn(from, to);
}

void SweepingHazardBeam::Burn(Vec3 from, Vec3 to)
{
    if (Time::Now() < nextDamageTime)
        return;
    if (!vitals)
        vitals = FindFirst<PlayerVitals>();
    if (!vitals || vitals->Dead() || DistanceToSegment(vitals->Pose().Position(), from, to) > BurnsWithin)
        return;
    nextDamageTime = Time::Now() + BurnSeconds;
    vitals->TakeDamage(damagePerTick, Pose().Position());
}

void SweepingHazardBeam::OnShot(Vec3 point, Vec3 direction)
{
    if (hp <= 0)
        return;
    FxSystem::Sparks(point, -direction, {.count = 24, .color = {1, 0.45f, 0.12f, 1}, .speed = {3, 12}, .spread = 1.5f});
    if (--hp == 0)
        BlowUp();
}

void SweepingHazardBeam::BlowUp()
{
    const Vec3 at = Pose().Position();
    FxSystem::Explosion(at, 1.1f, {1, 0.3f, 0.1f, 1});
    KorvaneAudio::PlayAt(SoundId::DroneExplode, at);
    ElectricalArcHazard::FromWreck(at, -baseForward, 0, 6);
    Object().Destroy();
}

} // namespace Korvane::Gameplay
