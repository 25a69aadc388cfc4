#include "game/fx/Debris.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/CubeBody.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "game/common/Eye.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/voxels/FragmentGlowFade.h"

namespace Korvane::FX {

namespace {

constexpr float ShrinkSeconds = 0.6f;
constexpr Color DeadLamp{0.03f, 0.03f, 0.035f, 1}; ///< what a glowing material looks like without its light

float Brightest(Color c) { return std::max({c.r, c.g, c.b}); }

} // namespace

void Debris::Setup(VoxelDebrisPool& owner, CubeBody& itsBody, MeshRenderer& itsRenderer)
{
    pool = owner;
    body = itsBody;
    renderer = itsRenderer;
}

void Debris::Launch(Vec3 position, Quat rotation, Vec3 velocity, Vec3 spin, float edge, const Look& itsLook, float lifeSeconds)
{
    look = itsLook;
    size = edge;
    life = lifeSeconds;
    age = 0;
    settled = look.glow <= 0 && Brightest(look.emission) <= 0.001f;

    renderer->SetEnabled(true); // a slow-motion death may have hidden and frozen it in its last life
    body->SetKinematic(false);
    body->interpolate = true;
    Pose().SetLocalScale(size);
    body->size = size;
    body->ResetPose(position, rotation);
    Object().SetActive(true);
    body->SetVelocity(velocity);
    body->SetSpin(spin);
    body->Wake();
    ApplyColors();
}

void Debris::Update()
{
    age += Time::Delta();
    if (age >= life) {
        if (pool)
            pool->Return(*this);
        return;
    }
    Pose().SetLocalScale(size * std::min((life - age) / ShrinkSeconds, 1.0f) * ShareShown());
    if (settled)
        return;
    ApplyColors();
    settled = age >= std::max(look.coolSeconds, look.hotSeconds);
}

/// Shrinks cubes close to the eye: a pilot who flies through rubble would see nothing but the one glowing cube before the lens.
float Debris::ShareShown() const
{
    constexpr float Gone = 0.4f, Whole = 1.6f; // metres from the eye
    const Camera* eye = Eye::Now();
    return eye ? Clamp01((glm::distance(eye->Pose().Position(), Pose().Position()) - Gone) / (Whole - Gone)) : 1;
}

void Debris::ApplyColors()
{
    const float light = Clamp01(1 - age / std::max(look.coolSeconds, 0.01f));
    const float heat = look.glow * Voxels::FragmentGlowFade::HeatAt(age, look.hotSeconds);
    Color surface = look.albedo;
    if (Brightest(look.emission) > 0.001f)
        surface = Lerp(DeadLamp, surface, light * light);
    renderer->overrides.Set("_BaseColor", surface * (1 - 0.25f * Clamp01(heat)));
    renderer->overrides.Set("_EmissionColor", Molten(heat, look.white) + light * light * look.emission);
}

Color Debris::Molten(float heat, bool white)
{
    const float x = heat * heat;
    if (!white)
        return {4 * x, 0.8f * x, 0.12f * x, 0};
    const float t = std::min(x, 1.0f); // the hotter, the yellower
    return Color{1, 0.2f + 0.64f * t, 0.03f + 0.57f * t, 0} * (x * (4 + 0.4f * t));
}

} // namespace Korvane::FX
