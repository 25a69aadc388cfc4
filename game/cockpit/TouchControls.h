#pragma once
#include "engine/core/Component.h"
#include "engine/gui/Canvas.h"
#include "game/common/Korvane.h"

namespace Korvane::Controls {

/// The craft under the pilot's thumbs: controls on the screen of a phone that speak as a second pad, so that nothing
/// else in the game knows of them. Fires by itself while a drone is in the sights.
class TouchControls : public Component {
public:
    /// Only phones are flown with fingers. Tests set it to see the controls anywhere.
    static bool OnPhone;
    /// Before the first scene.
    static void AutoSpawn();

    static constexpr const char* AimPref = "touch.aimDegreesPerInch.v2";
    static constexpr float AimStep = 10, AimMin = 30, AimMax = 330;

    float stickRadius = 90;        ///< travel of the knob, canvas units
    float aimDegreesPerInch = 100; ///< the view turns by this for an inch of drag; kept across runs
    float autoFireSlack = 2;       ///< metres around a drone's body that still count as a hit
    float autoFireRange = 70;

    bool EnemyInSights() const;

protected:
    void Created() override;
    void Update() override;
    void Gui() override;
    void Destroyed() override;

private:
    using Control = Canvas::Control;
    void BuildUI();
    Control& CreateCircle(const char* name, Vec2 anchor, Vec2 position, Vec2 size, Color color,
                          std::function<void(const Canvas::Finger&)> onFinger = {}, const char* label = "", int fontSize = 0);
    void MoveStick(const Canvas::Finger& finger);
    void Aim(Vec2 pixels);
    void NudgeAim(float by);
    void LetGo();
    void Speak();

    Canvas canvas;
    Control *knob = nullptr, *aimReadout = nullptr, *relaunch = nullptr;
    bool shown = false;
    Vec2 moveInput{0};
    bool fireHeld = false, upHeld = false, downHeld = false;
    bool cyclePressed = false, menuPressed = false, scanPressed = false, missilePressed = false; ///< taps, for one frame
};

} // namespace Korvane::Controls
