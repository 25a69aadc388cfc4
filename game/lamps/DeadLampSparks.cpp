/*
 * Places small sparking stubs and animates them. Spawn drops list entries that are gone, refuses a
 * spot too near a living stub, and removes the front entry when the list is full before adding the
 * new one at the back. Update then fires bursts at random intervals, each setting a flare that
 * fades into the unsteady glow.
 */
#include "game/lamps/DeadLampSparks.h"

#include "engine/core/Noise.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/fx/FxSystem.h"

namespace Korvane::Facility {
namespace {

constexpr Color Blue{0.45f, 0.7f, 1, 1};
constexpr float Faint = 0.9f;

} // namespace

DeadLampSparks* DeadLampSparks::Spawn(SceneObject* parent, Vec3 at, Vec3 outward)
{
    std::erase_if(All, [](const auto& stub) { return !stub || stub->IsCondemned(); });
    if (std::ranges::any_of(All, [&](const auto& stub) { return glm::distance(stub->Pose().Position(), at) < Spacing; }))
        return nullptr;
    if (All.size() >= Most) {
        All.front()->Object().Destroy();
        All.erase(All.begin());
    }
    // PowerLamp::PutOut passes zero here; Down then gives the offset and the sparks a direction.
    outward = Normalised(outward);
    if (outward == Zero)
        outward = Down;
    SceneObject& object = SceneObject::Create("Dead Lamp Sparks", parent);
    object.Pose().SetPosition(at + outward * 0.4f);
    auto& stub = object.Add<DeadLampSparks>();
    stub.outward = outward;
    stub.glow = object.Add<PointLight>(Blue, Faint, 9);
    All.push_back(stub);
    return &stub;
}

void DeadLampSparks::Update()
{
    if (Time::Now() >= nextSpit) {
        nextSpit = Time::Now() + EffectRandom().Range(0.7f, 3.2f);
        flare = 1;
        FX::FxSystem::Sparks(Pose().Position(), outward,
                             {.count = EffectRandom().Range(6, 14), .color = Blue * 1.6f, .speed = {1.2f, 5}, .spread = 0.9f});
    }
    flare = std::max(flare - 4 * Time::Delta(), 0.0f);
    const float unsteady = Noise::Perlin(Time::Now() * 9, Pose().Position().x);
    // With the noise at 0 the glow rests at 0.675; a full flare adds 3.5 and fades within a
    // quarter of a second.
    glow->intensity = Faint * (0.75f + 0.25f * unsteady) + 3.5f * flare;
}

} // namespace Korvane::Facility
