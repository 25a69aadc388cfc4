#include "game/fx/FxSystem.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Texture.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/BlastRing.h"
#include "game/fx/FlashLight.h"
#include "game/fx/FlashPopFx.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/fx/SmokeLight.h"

namespace Korvane::FX {

namespace {

Ref<FxSystem> instance;

constexpr Color White{1, 1, 1, 1}, Ember{1, 0.25f, 0.05f, 1};

/// Particles keep colours as bytes, so that no burst outshines the others: brightness is the material's.
Color AsBytes(Color color)
{
    for (int i = 0; i < 4; ++i)
        color[i] = static_cast<float>(Round(Clamp01(color[i]) * 255)) / 255;
    return color;
}

/// The smoke of a blast: some of it still burns.
void Billow(Vec3 position, float scale, Color fireColor)
{
    constexpr int Puffs = 16, BurningPuffs = 6;
    const Color burning{fireColor.r, fireColor.g * 0.7f, fireColor.b * 0.5f, 0.85f}, soot{0.14f, 0.13f, 0.13f, 0.85f};
    Random& dice = EffectRandom();
    for (int i = 0; i < Puffs; ++i) {
        const Vec3 velocity = dice.OnUnitSphere() * (dice.Range(2.0f, 9.0f) * scale),
                   from = position + dice.InUnitSphere() * (0.4f * scale);
        const float size = dice.Range(1.0f, 2.2f) * scale, life = dice.Range(1.2f, 2.8f);
        FxSystem::Smoke(from, velocity, {.size = size, .seconds = life, .color = i < BurningPuffs ? burning : soot});
    }
}

} // namespace

FxSystem* FxSystem::Instance() { return instance.Get(); }

void FxSystem::Created()
{
    instance = *this;
    static const auto puffs = Texture::Load("Pictures/puffs");
    ShaderGlobals().Set("_Puffs", puffs);
    KorvaneMaterials::GetReady();
    sparks = CreateSparks();
    smoke = CreateSmoke();
}

ParticleSystem& FxSystem::CreateSparks()
{
    auto& made = SceneObject::Create("Sparks", Object()).Add<ParticleSystem>();
    made.material = KorvaneMaterials::Particle();
    made.most = MostSparks;
    made.gravity = 1;
    made.alphas = Curve::Linear({{0, 1}, {0.6f, 0.8f}, {1, 0}});
    made.stretch = 0.035f;
    made.length = 1.5f;
    made.collides = true;
    made.collisionMask = KorvaneLayers::SparkCollisionMask;
    made.bounce = 0.35f;
    made.dampen = 0.25f;
    made.lifeLost = 0.15f;
    return made;
}

ParticleSystem& FxSystem::CreateSmoke()
{
    auto& made = SceneObject::Create("Smoke", Object()).Add<ParticleSystem>();
    made.material = KorvaneMaterials::Smoke();
    made.most = MostSmoke;
    made.gravity = -0.04f;
    made.drag = 2.2f;
    made.noise = 0.55f;
    made.noiseScale = 0.35f;
    made.sizes = {{{0, 0.55f}, {0.25f, 1}, {1, 2.1f}}};
    made.alphas = Curve::Linear({{0, 0}, {0.08f, 1}, {0.5f, 0.55f}, {1, 0}});
    made.sorted = true;
    return made;
}

// ---- Sparks ---------------------------------------------------------------------------------------------------------

int FxSystem::Allowed(int count)
{
    if (!instance || !instance->sparks || count <= 0)
        return 0;
    return instance->SparkCount() > CrowdedSparks ? std::max(count / 2, 1) : count;
}

void FxSystem::Throw(Vec3 from, Vec3 direction, const Spray& spray)
{
    Random& dice = EffectRandom();
    const float speed = dice.Range(spray.speed.x, spray.speed.y);
    const float life = dice.Range(0.25f, 0.9f) * spray.life;
    const float size = dice.Range(0.03f, 0.08f) * spray.size;
    const Color color = Lerp(spray.color, White, dice.Range(0.0f, Clamp01(spray.white)));
    instance->sparks->Emit(
        {.position = from, .velocity = direction * speed, .color = AsBytes(color), .size = size, .life = life});
}

void FxSystem::Sparks(Vec3 position, Vec3 normal, const Spray& spray)
{
    const Vec3 from = position + normal * 0.05f;
    for (int left = Allowed(spray.count); left > 0; --left)
        Throw(from, Normalised(normal + EffectRandom().InUnitSphere() * spray.spread), spray);
}

void FxSystem::Disc(Vec3 position, Vec3 normal, const Spray& spray)
{
    const Vec3 u = Normalised(glm::cross(normal, std::abs(normal.y) < 0.9f ? Up : Right)), v = glm::cross(normal, u);
    Random& dice = EffectRandom();
    for (int left = Allowed(spray.count); left > 0; --left) {
        const float angle = glm::radians(dice.Range(0.0f, 360.0f)), tilt = dice.Range(-0.07f, 0.07f);
        Throw(position, Normalised(u * std::cos(angle) + v * std::sin(angle) + normal * tilt), spray);
    }
}

void FxSystem::Inhale(Vec3 centre, const Gathering& gathering)
{
    if (!instance || !instance->sparks)
        return;
    Random& dice = EffectRandom();
    for (int left = gathering.count; left > 0; --left) {
        const Vec3 way = dice.OnUnitSphere() * (dice.Range(0.7f, 1.0f) * gathering.radius);
        const float life = dice.Range(0.7f, 1.0f) * gathering.seconds;
        if (life > 0)
            instance->sparks->Emit({.position = centre + way,
                                    .velocity = way / -life,
                                    .color = AsBytes(gathering.color),
                                    .size = dice.Range(0.04f, 0.07f) * gathering.size,
                                    .life = life});
    }
}

// ---- Smoke and light ------------------------------------------------------------------------------------------------

void FxSystem::Smoke(Vec3 position, Vec3 velocity, const Puff& puff)
{
    if (!instance || !instance->smoke)
        return;
    Random& dice = EffectRandom();
    const float size = puff.size * dice.Range(0.8f, 1.25f), life = puff.seconds * dice.Range(0.8f, 1.2f);
    const float turn = dice.Range(0.0f, 360.0f), spin = dice.Range(-40.0f, 40.0f);
    Color color = puff.color;
    for (int i = 0; i < 3; ++i)
        color[i] += dice.Range(-0.02f, 0.02f);
    instance->smoke->Emit({.position = position,
                           .velocity = velocity,
                           .color = AsBytes(color),
                           .size = size,
                           .life = life,
                           .turn = turn,
                           .spin = spin});
}

void FxSystem::BeforeRender()
{
    if (SmokeCount() > 0)
        smoke->overrides.Set("_Fires", SmokeLight::Around(smoke->WorldBounds()));
}

void FxSystem::Flash(Vec3 position, const Gleam& gleam)
{
    if (FlashLight* next = instance ? instance->NextFlash() : nullptr)
        next->Play(position, gleam);
}

FlashLight* FxSystem::NextFlash()
{
    for (const Ref<FlashLight>& flash : flashes)
        if (!flash->Busy())
            return flash.Get();
    if (static_cast<int>(flashes.size()) < flashLightCount) {
        flashes.push_back(SceneObject::Create("Flash Light " + std::to_string(flashes.size()), Object()).Add<FlashLight>());
        return flashes.back().Get();
    }
    const auto oldest = std::min_element(flashes.begin(), flashes.end(),
                                         [](const auto& a, const auto& b) { return a->StartTime() < b->StartTime(); });
    return oldest == flashes.end() ? nullptr : oldest->Get();
}

void FxSystem::Explosion(Vec3 position, float scale, Color fireColor)
{
    if (!instance)
        return;
    constexpr float AllRound = Spray::AllRound;
    const float s = std::clamp(scale, 0.6f, 2.5f);
    Flash(position, {.color = White, .intensity = 90 * s, .range = 22 * s, .seconds = 0.16f});
    Flash(position, {.color = fireColor, .intensity = 55 * s, .range = 28 * s, .seconds = 0.9f});
    const Spray sprays[] = {
        {.count = Round(160 * s), .color = fireColor, .speed = {6 * s, 24 * s}, .spread = AllRound, .size = 1.8f, .life = 1.3f},
        {.count = Round(70 * s), .color = White, .speed = {9 * s, 32 * s}, .spread = AllRound, .size = 2.2f, .life = 0.55f},
        {.count = Round(40 * s), .color = Ember, .speed = {2, 8 * s}, .spread = AllRound, .size = 1.2f, .life = 2.2f},
    };
    for (const Spray& spray : sprays)
        Sparks(position, Up, spray);
    Billow(position, s, fireColor);
    FlashPop(position, fireColor, s);
}

void FxSystem::FlashPop(Vec3 position, Color tint, float scale)
{
    if (!instance)
        return;
    SceneObject& object = SceneObject::Create("Flash Pop");
    object.Pose().SetPosition(position);
    object.Add<FlashPopFx>().Init(tint, std::clamp(scale, 0.4f, 6.0f));
}

void FxSystem::ShockRing(Vec3 position, Color color, float scale)
{
    if (!instance)
        return;
    SceneObject& object = SceneObject::Create("Blast Ring");
    object.Pose().SetPose(position, EffectRandom().Rotation());
    object.Add<BlastRing>().Init(color, scale);
}

} // namespace Korvane::FX
