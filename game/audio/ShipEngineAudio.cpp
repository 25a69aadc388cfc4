/*
 * Turns the flight controller's thrust into the loudness and pitch of two looping sources. Created
 * hangs both under the craft at volume 0; Update then sets a target for each per frame, and Drive
 * glides toward it and starts or stops the loop. Targets may jump, since the gliding hides the
 * steps.
 */
#include "game/audio/ShipEngineAudio.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"

namespace Korvane::Audio {
namespace {

constexpr float DryLevel = 0.75f; ///< of full thrust without the afterburner
constexpr float RetroLevel = 0.85f;
constexpr float Inaudible = 0.002f;

} // namespace

void ShipEngineAudio::Created()
{
    thrust = MakeLoop("Thrust Loop");
    retro = MakeLoop("Retro Loop");
}

AudioSource& ShipEngineAudio::MakeLoop(std::string name)
{
    AudioSource& loop = SceneObject::Create(std::move(name), Object()).Add<AudioSource>();
    loop.loop = true;
    loop.inRoom = false;
    loop.volume = 0;
    return loop;
}

void ShipEngineAudio::Update()
{
    const EngineLoad* ship = Object().Get<EngineLoad>();
    if (!ship)
        return;
    // Without controls the thrust counts as none, so the loops fade out through Drive instead of
    // being cut.
    const bool live = ship->ControlsEnabled();
    const Vec3 input = live ? ship->ThrustInput() : Zero;
    const bool boosting = live && ship->Boosting() && glm::dot(input, input) > 0.01f;

    const float back = Clamp01(-input.z);
    // Reverse thrust is left to the retro loop. With the default idle level, half a push without
    // the afterburner gives 0.12 + 0.5 * (0.75 - 0.12) = 0.435.
    const float push = std::min(1.0f, glm::length(Vec3{input.x, input.y, std::max(0.0f, input.z)}));
    const float full = boosting ? afterburnerLevel : DryLevel;
    Drive(*thrust, SoundId::ThrustLoop, live ? idleLevel + push * (full - idleLevel) : 0,
          boosting ? afterburnerPitch : idlePitch + push * (thrustPitch - idlePitch));
    Drive(*retro, SoundId::RetroLoop, RetroLevel * back, 0.95f + 0.1f * back);

    if (boosting && !wasBoosting)
        KorvaneAudio::Play2D(SoundId::AfterburnerKick);
    wasBoosting = boosting;
}

void ShipEngineAudio::Drive(AudioSource& loop, SoundId id, float level, float pitch) const
{
    const float full = KorvaneAudio::Volume(id), step = response * Time::Delta();
    loop.volume = MoveToward(loop.volume, full * level, step * full);
    loop.pitch = MoveToward(loop.pitch > 0 ? loop.pitch : pitch, pitch, step / 2);

    // The larger of present and wanted volume decides: a fading loop plays on to its end, and a
    // starting one, still near 0, isn't stopped.
    if (std::max(loop.volume, full * level) <= Inaudible) {
        loop.Stop();
        return;
    }
    if (!loop.IsPlaying())
        KorvaneAudio::StartLoop(loop, id);
}

} // namespace Korvane::Audio
