#include "game/fx/DroneDeathFx.h"

#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "game/common/Eye.h"
#include "game/fx/Debris.h"
#include "game/power/PowerShock.h"
#include "game/voxels/FragmentGlowFade.h"

namespace Korvane::FX {

namespace {

constexpr float Lifetime = 4.5f;           ///< seconds
constexpr float Shudder = 0.09f;           ///< metres that a frozen wreck shakes
constexpr float ApprovedSize = 1.3043479f; ///< at which a sequence plays as it was drawn
constexpr float SizeOfRadius = 1 / 1.15f;
constexpr float BlindedWithin = 4, SafeFrom = 18; ///< metres from the eye

} // namespace

static const Hooks::Anew atLoad(DroneDeathFx::ResetStatics);

float DroneDeathFx::HoldOf(Kind kind)
{
    static constexpr float Seconds[] = {0.1f, 0.52f, 0.38f};
    return Seconds[static_cast<int>(kind)];
}

DroneDeathFx& DroneDeathFx::Play(Vec3 centre, float bodyRadius, Quat hull, SceneObject* parent)
{
    SceneObject& object = SceneObject::Create("Drone Death", parent);
    object.Pose().SetPosition(centre);
    auto& death = object.Add<DroneDeathFx>();
    death.kind = static_cast<Kind>(Next++ % 3);
    death.Compose(centre, bodyRadius, hull);
    death.Step(0);
    return death;
}

void DroneDeathFx::Compose(Vec3 at, float bodyRadius, Quat hull)
{
    centre = at;
    size = bodyRadius * SizeOfRadius;
    grow = size / ApprovedSize;
    if (const Camera* eye = Eye::Now()) {
        const float reach = std::max(1.0f, grow);
        near = Clamp01((glm::distance(eye->Pose().Position(), at) / reach - BlindedWithin) / (SafeFrom - BlindedWithin));
    }
    switch (kind) {
    case Kind::Pop: return ComposePop();
    case Kind::Chain: return ComposeChain(hull, bodyRadius);
    case Kind::Collapse: return ComposeCollapse();
    }
}

void DroneDeathFx::Update()
{
    age += Time::Delta();
    if (age >= Lifetime)
        return Object().Destroy();
    Step(age);
}

void DroneDeathFx::Step(float time)
{
    for (size_t i = cues.size(); i-- > 0;)
        if (cues[i].time <= time) {
            const auto action = std::move(cues[i].action);
            cues.erase(cues.begin() + static_cast<ptrdiff_t>(i));
            action();
        }
    // Drops pieces that are gone, and cubes that their pool has thrown again since.
    std::erase_if(held, [](const Held& piece) { return !piece.body || !piece.body->IsKinematic(); });
    if (!blasted && time >= BlastAt()) {
        Release();
    } else if (!blasted && kind == Kind::Chain) {
        const Vec3 off = EffectRandom().InUnitSphere() * (grow * Shudder);
        for (const Held& piece : held)
            piece.body->ResetPose(piece.at + off, piece.body->Rotation());
    }
    const Camera* eye = Eye::Now();
    for (BlastBoard& board : boards)
        board.Step(time, eye);
    Shine(time);
}

void DroneDeathFx::Shine(float time)
{
    for (const Lamp& lamp : lamps) {
        const float lit = time - lamp.born;
        const bool shines = lit >= 0 && lit < lamp.life;
        lamp.light->SetEnabled(shines);
        if (!shines)
            continue;
        const float fall = lamp.falloff > 0 ? std::pow(1 - lit / lamp.life, lamp.falloff) : 1;
        const float rise = lamp.attack > 0 ? Clamp01(lit / lamp.attack) : 1;
        lamp.light->intensity = lamp.peak * grow * fall * rise;
    }
}

// ---- The wreck ------------------------------------------------------------------------------------------------------

void DroneDeathFx::HoldPieces(const std::vector<Ref<MovingBody>>& pieces, std::function<void(MovingBody&)> shove,
                              std::function<void()> blast)
{
    for (const Ref<MovingBody>& body : pieces) {
        if (!body)
            continue;
        Held piece{body, body->Position(), body->Velocity(), body->Spin(), nullptr};
        if (auto* renderer = body->Object().Get<MeshRenderer>(); renderer && body->Object().Get<Debris>()) {
            renderer->SetEnabled(false); // loose cubes that hang in the air would give the trick away
            piece.hidden = renderer;
        }
        body->SetKinematic(true);
        body->interpolate = false;
        if (auto* fade = body->Object().Get<Voxels::FragmentGlowFade>())
            fade->SetEnabled(false);
        held.push_back(piece);
    }
    push = std::move(shove);
    onBlast = std::move(blast);
}

void DroneDeathFx::Release()
{
    blasted = true;
    for (const Held& piece : held) {
        piece.body->ResetPose(piece.at, piece.body->Rotation());
        piece.body->SetKinematic(false);
        piece.body->interpolate = true;
        piece.body->SetVelocity(piece.velocity);
        piece.body->SetSpin(piece.spin);
        if (piece.hidden)
            piece.hidden->SetEnabled(true);
        if (auto* fade = piece.body->Object().Get<Voxels::FragmentGlowFade>())
            fade->SetEnabled(true);
    }
    if (push)
        for (const Held& piece : held)
            if (piece.body)
                push(*piece.body);
    if (onBlast)
        onBlast();
    Facility::PowerShock(centre, size / 1.8f);
}

} // namespace Korvane::FX
