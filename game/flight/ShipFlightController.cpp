#include "game/flight/ShipFlightController.h"

#include "engine/core/Noise.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/render/Camera.h"
#include "engine/window/Window.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/Focus.h"
#include "game/common/KorvaneLayers.h"
#include "game/controls/Pad.h"
#include "game/controls/PadRumble.h"
#include "game/flight/Attitude.h"
#include "game/flight/FlareLauncher.h"

namespace Korvane::Flight {

using namespace Controls;

void ShipFlightController::Created()
{
    Object().SetLayer(KorvaneLayers::Player);
    orientation = Pose().Rotation();
    if (SweptBody* body = Body()) {
        body->gravity = false;
        body->damping = body->spinDamping = 0;
        body->turns = false;
        body->bounce = 0.05f;
        body->friction = 0; // a craft that brushes a wall glides on
        body->glides = true;
    }
    Object().GetOrAdd<Audio::ShipEngineAudio>();
    // Read before the fixed steps of the same frame, so that the view responds at once.
    Input::AfterInput.Add(*this, [this] {
        if (IsActive() && !Focus::InMenu())
            ReadMouse();
    });
    Window::FocusChanged.Add(*this, [](bool focused) {
        PadRumble::Focused = focused;
        if (!focused)
            PadRumble::Stop();
    });
}

void ShipFlightController::Started()
{
    if (Camera* camera = cockpit ? cockpit->Get<Camera>() : nullptr)
        camera->fieldOfView = fieldOfView;
}

/// The mouse stays captured for the next craft, which may begin in a fight.
void ShipFlightController::Disabled() { PadRumble::Stop(); }

Vec3 ShipFlightController::Velocity() const
{
    const SweptBody* body = Body();
    return body ? body->Velocity() : Zero;
}

void ShipFlightController::ResetPose(Vec3 position, Quat rotation)
{
    orientation = rotation;
    steadyTurn = NoTurn;
    turnRate = Zero;
    mouseAccum = Vec2{0};
    mouseYawRate = padYawRate = yawRateSmoothed = bank = shake = 0;
    padBoost = false;
    if (cockpit)
        cockpit->Pose().SetLocalPose(Zero, NoTurn);
    if (SweptBody* body = Body()) {
        body->ResetPose(position, rotation);
        body->SetVelocity(Zero);
    }
    neck.Reset(position);
    Pose().SetPose(position, rotation);
}

void ShipFlightController::SetCursorLocked(bool locked) { Input::LockCursor(locked); }

// ---- Every frame: what must not miss a key press, and the cockpit ---------------------------------------------------

void ShipFlightController::Update()
{
    if (Focus::InMenu())
        return PadRumble::Stop();

    if (controlsEnabled) // otherwise the mouse steers a missile
        mouseAccum += std::exchange(Pad::TouchLookDegrees, Vec2{0});

    const PadState pad = controlsEnabled ? Pad::State() : PadState{};
    const auto pressed = [&](Key key) { return controlsEnabled && Input::Pressed(key); };
    if (pad.Pressed(PadButton::L3))
        padBoost = true;
    if (pressed(Key::H) || (pad.Pressed(PadButton::Down) && !Focus::Has(Focus::Map)))
        ToggleHeadlight();
    if (flares && (pressed(Key::F) || pad.Pressed(PadButton::R3)))
        flares->Launch(cockpit ? cockpit->Pose() : Pose(), Velocity());

    UpdateCockpit(Time::Delta());
    PadRumble::Set(shake);
}

void ShipFlightController::ReadMouse()
{
    constexpr float Response = 20; // a second
    if (captureMouse && Input::Pressed(MouseButton::Left) && !Input::IsCursorLocked()) {
        SetCursorLocked(true);
        Input::Swallow(MouseButton::Left); // or it would fire as well
    }
    if (captureMouse && Input::Pressed(Key::Escape) && !Focus::takesEscape)
        SetCursorLocked(false);

    const bool steers = controlsEnabled && (Input::Held(MouseButton::Right) || (captureMouse && Input::IsCursorLocked()));
    const Vec2 look = steers ? Input::MouseDelta() * lookSensitivity : Vec2{0};
    mouseAccum += look;
    const float seconds = Time::Delta(), rate = seconds > 1e-5f ? look.x / seconds : 0;
    mouseYawRate += (rate - mouseYawRate) * (1 - std::exp(-Response * seconds));
}

void ShipFlightController::ToggleHeadlight()
{
    if (!headlight)
        return;
    headlight->SetEnabled(!headlight->IsEnabled());
    KorvaneAudio::Play2D(headlight->IsEnabled() ? SoundId::HeadlightOn : SoundId::HeadlightOff);
}

void ShipFlightController::AddShake(float amount)
{
    constexpr float Share = 0.45f, Most = 1.1f;
    shake = std::clamp(std::max(shake, amount * Share), 0.0f, Most);
}

void ShipFlightController::UpdateCockpit(float seconds)
{
    if (!cockpit)
        return;
    const float target = std::clamp(-yawRateSmoothed * turnRollScale, -maxBank, maxBank);
    bank = MoveToward(bank, target, bankRate * seconds * std::max(1.0f, std::abs(target - bank) / 10));
    bobPhase += bobFrequency * seconds * glm::two_pi<float>();
    shake = MoveToward(shake, 0, std::max(0.6f, shake * 3) * seconds);

    const float t = Time::Now() * 31;
    const Vec3 jitter = Vec3{Noise::Perlin(t, 0.1f), Noise::Perlin(0.7f, t), Noise::Perlin(t, 3.3f)} - 0.5f;
    const float bob = bobAmplitude / (1 + Speed() * 0.3f), tremble = shake * 0.05f;
    const Vec3 place =
        Vec3{std::sin(0.53f * bobPhase) * 0.4f, std::sin(bobPhase), 0} * bob + Vec3{jitter.x, jitter.y, 0} * tremble;
    const Quat lean = AngleAxis(bank + jitter.z * shake * 1.2f, Forward);
    if (const SweptBody* body = Body())
        neck.Arrive(body->Position());
    const Vec3 late = Pose().DirectionToLocal(neck.Lean(Time::StepShare()));
    cockpit->Pose().SetLocalPose(place + late, glm::conjugate(Pose().Rotation()) * View() * lean);
}

/// The view in this frame. Turns by keys and sticks are interpolated between the last two physics steps, like everything that
/// moves. The mouse is shown in full at once: its motion comes by the frame, so interpolation would make it lag and stutter.
Quat ShipFlightController::View() const
{
    return orientation * glm::slerp(glm::conjugate(steadyTurn), NoTurn, Time::StepShare()) * Attitude::Look(mouseAccum);
}

} // namespace Korvane::Flight
