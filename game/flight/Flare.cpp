#include "game/flight/Flare.h"

#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"

namespace Korvane::Flight {
namespace {

constexpr float CheckSeconds = 0.25f;

} // namespace

void Flare::Setup(SweptBody& itsBody, PointLight& light, float intensity, SceneObject& itsVisual)
{
    body = itsBody;
    glow = light;
    baseIntensity = intensity;
    visual = itsVisual;
}

void Flare::Fire(Vec3 position, Vec3 velocity, float lifetime)
{
    Extinguish(); // it may still burn elsewhere
    burning = true;
    age = 0;
    life = lifetime;
    spawnTime = Time::Now();
    glow->intensity = 0;
    body->SetKinematic(false);
    body->ResetPose(position, NoTurn);
    Object().SetActive(true);
    body->SetSpin(Zero);
    body->SetVelocity(velocity);
}

void Flare::Extinguish()
{
    burning = stuck = false;
    Object().SetActive(false);
}

void Flare::Update()
{
    if (!burning)
        return;
    age += Time::Delta();
    if (age >= life)
        return Extinguish();
    Burn();
    if (stuck)
        HoldOn();
}

void Flare::Burn()
{
    constexpr float LightsUp = 0.15f, DiesDown = 3; // seconds
    const float left = Clamp01((life - age) / DiesDown);
    const float flicker = EffectRandom().Range(0.0f, 0.06f) + std::sin(Time::Now() * 23 + spawnTime) * 0.12f + 0.82f;
    glow->intensity = flicker * Clamp01(age / LightsUp) * left * baseIntensity;
    visual->Pose().SetLocalScale((left * 0.4f + 0.6f) * GlowSize * (flicker * 0.2f + 0.9f));
}

void Flare::Touched(const Contact& contact)
{
    constexpr float Above = 0.06f; // metres: half sunk into the surface
    if (!burning || stuck || contact.otherBody || contact.other->trigger)
        return;
    stuck = true;
    checkTimer = CheckSeconds;
    body->SetKinematic(true);
    body->ResetPose(contact.point + contact.normal * Above, body->Rotation());
}

void Flare::HoldOn()
{
    constexpr float Reach = 0.16f;
    checkTimer -= Time::Delta();
    if (checkTimer > 0)
        return;
    checkTimer = CheckSeconds;
    if (Physics::Overlaps(body->Position(), Reach, KorvaneLayers::WallMask))
        return;
    stuck = false;
    body->SetKinematic(false);
}

} // namespace Korvane::Flight
