#include "game/flight/ShipFlightController.h"

#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "game/common/Focus.h"
#include "game/controls/KeyAxis.h"
#include "game/controls/Pad.h"
#include "game/controls/PadMap.h"
#include "game/flight/Attitude.h"

namespace Korvane::Flight {
namespace {

using namespace Controls;

constexpr float StepsOfDrag = 64; ///< a second: drag is told for steps of this length, whatever the real ones are

/// Speed after thrust and drag have worked on it; in time it becomes `settlesAt`.
Vec3 Driven(Vec3 speed, Vec3 settlesAt, float loss, float seconds)
{
    const float steps = StepsOfDrag * seconds;
    return std::pow(1 - loss, steps) * (speed + settlesAt * (steps * loss / (1 - loss)));
}

} // namespace

void ShipFlightController::FixedUpdate()
{
    const float seconds = Time::Delta();
    const Steering steering = ReadSteering();
    thrustInput = steering.thrust;
    boosting = steering.boost;
    Push(seconds);
    Turn(steering, seconds);
}

ShipFlightController::Steering ShipFlightController::ReadSteering()
{
    constexpr float StickAtRest = 0.2f;
    Steering steering;
    PadState pad;
    if (!controlsEnabled)
        mouseAccum = Vec2{0};
    if (controlsEnabled && !Focus::InMenu()) {
        pad = Pad::State();
        steering.thrust = {KeyAxis(Key::D, Key::A), KeyAxis(Key::E, Key::Q), KeyAxis(Key::W, Key::S)};
        const float pitch = KeyAxis(Key::Numpad8, Key::Numpad2);
        const float roll =
            (Input::Held(Key::Numpad7) || Input::Held(Key::Z)) - (Input::Held(Key::Numpad9) || Input::Held(Key::X));
        steering.turn = {invertNumpadPitch ? -pitch : pitch, KeyAxis(Key::Numpad6, Key::Numpad4), roll};
        steering.boost = Input::Held(Key::LeftShift);
        steering.level = Input::Held(Key::Numpad5);
    }
    steering.thrust += PadMap::Thrust(pad);
    steering.thrust /= std::max(1.0f, glm::length(steering.thrust));
    steering.turn.z = std::clamp(steering.turn.z + PadMap::Roll(pad), -1.0f, 1.0f);
    steering.aim = PadMap::AimRate(pad.look);
    if (glm::length(pad.move) < StickAtRest)
        padBoost = false;
    steering.boost |= padBoost;
    return steering;
}

/// The body's speed may come from a blast or a wall: thrust adds to it and drag takes from it, nothing caps it.
void ShipFlightController::Push(float seconds)
{
    SweptBody* body = Body();
    if (!body)
        return;
    const Vec3 settlesAt = orientation * thrustInput * topSpeed * (boosting ? afterburner : 1.0f);
    body->SetVelocity(model == FlightModel::SimpleFreeFly ? settlesAt : Driven(body->Velocity(), settlesAt, drag, seconds));
    neck.Arrive(body->Position());
    neck.SetOut(body->Velocity(), seconds);
}

void ShipFlightController::Turn(const Steering& steering, float seconds)
{
    constexpr float BankResponse = 10; // a second
    const Vec3 settlesAt = steering.turn * Vec3{topTurnRate, topTurnRate, topRollRate};
    const float turnDrag = std::clamp(drag * rotDragScale, 0.001f, 0.9f);
    turnRate = model == FlightModel::SimpleFreeFly ? settlesAt : Driven(turnRate, settlesAt, turnDrag, seconds);
    padYawRate = steering.aim.x;

    orientation = glm::normalize(orientation * Attitude::Look(std::exchange(mouseAccum, Vec2{0})));
    const Quat before = orientation;
    orientation = orientation * Attitude::Turn((turnRate + Vec3{steering.aim.y, steering.aim.x, 0}) * seconds);
    LevelOut(steering, seconds);
    orientation = glm::normalize(orientation);
    steadyTurn = glm::conjugate(before) * orientation;
    if (SweptBody* body = Body())
        body->SetStepRotation(orientation);

    yawRateSmoothed += (turnRate.y + mouseYawRate + padYawRate - yawRateSmoothed) * (1 - std::exp(-BankResponse * seconds));
}

// ---- Levelling ------------------------------------------------------------------------------------------------------

void ShipFlightController::LevelOut(const Steering& steering, float seconds)
{
    if (!steering.level && !IdleAutoLevelDue(steering.turn.z, seconds))
        return;
    const float rate = steering.level ? autoLevelRate : releaseLevelRate * LevelStrength();
    if (Attitude::Level(orientation, rate, seconds))
        turnRate.z = 0;
}

bool ShipFlightController::IdleAutoLevelDue(float rollInput, float seconds)
{
    const bool tilted = releaseLevelDelay > 0 && controlsEnabled && std::abs(rollInput) <= 0.01f &&
                        std::abs(Attitude::RollError(orientation).value_or(0)) >= idleLevelDeadzone;
    tiltedTime = tilted ? tiltedTime + seconds : 0;
    return tilted && tiltedTime >= releaseLevelDelay;
}

/// Levelling fades out as the nose rises or falls: near the vertical it would spin the view.
float ShipFlightController::LevelStrength() const
{
    const Vec3 forward = orientation * Forward;
    return Clamp01((glm::length(Vec2{forward.x, forward.z}) - 0.2f) / 0.4f);
}

} // namespace Korvane::Flight
