#pragma once
#include "engine/core/SceneObject.h"
#include "engine/physics/SweptBody.h"
#include "engine/render/Light.h"
#include "game/audio/ShipEngineAudio.h"
#include "game/common/Korvane.h"
#include "game/flight/SoftNeck.h"

namespace Korvane::Flight {

class FlareLauncher;

/// Flies the craft: turns what the pilot does with keys, mouse, pad and fingers into speed and orientation, and lets
/// the cockpit lean, bob and shake with it. What happens in each physics step is in ShipFlightSteps.cpp.
class ShipFlightController : public Component, public Audio::EngineLoad {
public:
    enum class FlightModel : int { Inertial6DOF, SimpleFreeFly };

    FlightModel model = FlightModel::Inertial6DOF;
    float topSpeed = 22;                        ///< metres a second; where thrust and drag come to terms
    float drag = 0.06f;                         ///< share of the speed lost in 1/64 s
    float afterburner = 1.65f;                  ///< times the top speed
    float topTurnRate = 130, topRollRate = 150; ///< degrees a second
    float rotDragScale = 1.5f;                  ///< drag of turning, times `drag`
    bool invertNumpadPitch = false;
    float autoLevelRate = 75;        ///< degrees a second while the level key is held
    float releaseLevelRate = 55;     ///< the same when the craft levels by itself
    float releaseLevelDelay = 0.08f; ///< seconds of tilt before it does; 0: never
    float idleLevelDeadzone = 1.2f;  ///< degrees of tilt it puts up with
    float lookSensitivity = 0.12f;   ///< degrees a mouse count
    bool captureMouse = true;        ///< a click hides the cursor, and from then on the mouse steers

    float turnRollScale = 0.16f; ///< degrees of bank for each degree a second of yaw
    float maxBank = 24, bankRate = 60;
    float bobAmplitude = 0.035f; ///< metres at rest
    float bobFrequency = 0.55f;
    float fieldOfView = 79;

    Ref<SceneObject> cockpit; ///< the node below the craft that carries the camera
    Ref<Light> headlight;
    Ref<FlareLauncher> flares;
    bool controlsEnabled = true;

    bool ControlsEnabled() const override { return controlsEnabled; }
    Vec3 ThrustInput() const override { return thrustInput; }
    bool Boosting() const override { return boosting; }
    Vec3 Velocity() const;
    float Speed() const { return glm::length(Velocity()); }
    bool HeadlightOn() const { return headlight && headlight->IsEnabled(); }

    Quat Orientation() const { return orientation; }
    void SetOrientation(Quat to) { orientation = to; }
    /// Puts the craft there, at rest and with a calm cockpit.
    void ResetPose(Vec3 position, Quat rotation);
    /// The one way to shake the cockpit, and the pad with it. 1 is a hit one feels, 2.5 the most.
    void AddShake(float amount);
    static void SetCursorLocked(bool locked);

protected:
    void Created() override;
    void Started() override;
    void FixedUpdate() override;
    void Update() override;
    void Disabled() override;

private:
    /// The pilot's wishes for one physics step.
    struct Steering {
        Vec3 thrust{0}; ///< in the craft's axes
        Vec3 turn{0};   ///< pitch, yaw, roll: shares of the top rates
        Vec2 aim{0};    ///< yaw and pitch of the pad's stick, degrees a second
        bool boost = false, level = false;
    };

    SweptBody* Body() const { return Object().Get<SweptBody>(); }
    void ReadMouse();
    void ToggleHeadlight();
    void UpdateCockpit(float seconds);
    Quat View() const;

    Steering ReadSteering();
    void Push(float seconds);
    void Turn(const Steering& steering, float seconds);
    void LevelOut(const Steering& steering, float seconds);
    bool IdleAutoLevelDue(float rollInput, float seconds);
    float LevelStrength() const;

    SoftNeck neck;
    Vec3 thrustInput{0};
    bool boosting = false, padBoost = false;
    Quat orientation{1, 0, 0, 0};
    Quat steadyTurn{1, 0, 0, 0}; ///< of the last physics step, without the mouse
    Vec3 turnRate{0};            ///< pitch, yaw, roll
    Vec2 mouseAccum{0};          ///< yaw and upward pitch since the last physics step, degrees
    float mouseYawRate = 0, padYawRate = 0, yawRateSmoothed = 0;
    float tiltedTime = 0;
    float bank = 0, bobPhase = 0, shake = 0;
};

} // namespace Korvane::Flight
