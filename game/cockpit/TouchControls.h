#pragma once
#include "engine/core/Component.h"
#include "engine/gui/Canvas.h"
#include "game/common/Korvane.h"
#include "game/controls/PadState.h"

namespace Korvane::Controls {

/// The controls on a phone's screen. They report as a second pad, so that nothing else in the game knows of them; what no pad has
/// is sent as a key. The craft fires by itself while a drone is in the sights.
class TouchControls : public Component {
public:
    /// Before the first scene.
    static void AutoSpawn();

    static constexpr const char* AimPref = "touch.aimDegreesPerInch.v2";
    static constexpr float AimStep = 10, AimMin = 30, AimMax = 330;

    float stickRadius = 90;        ///< travel of the knob, canvas units
    float aimDegreesPerInch = 100; ///< the view turns by this for an inch of drag; kept across runs
    float autoFireSlack = 2;       ///< metres around a drone's body that still count as a hit
    float autoFireRange = 70;

    bool EnemyInSights() const;
    const Canvas& OnScreen() const { return canvas; }

protected:
    void Created() override;
    void Update() override;
    void Gui() override;
    void Destroyed() override;

private:
    using Control = Canvas::Control;
    using OnFinger = std::function<void(const Canvas::Finger&)>;
    void BuildUI();
    Control& CreateCircle(const char* name, Vec2 anchor, Vec2 position, Vec2 size, Color color, OnFinger onFinger = {},
                          const char* label = "", int fontSize = 0);
    static OnFinger Tap(std::function<void()> act);
    OnFinger Tap(PadButton button);
    OnFinger Hold(PadButton button);
    static OnFinger Hold(Key key);
    static void Press(std::initializer_list<Key> keys);
    void MoveStick(const Canvas::Finger& finger);
    void Aim(Vec2 pixels);
    void NudgeAim(float by);
    void OpenMenu();
    void Change(int way);
    static void Retry();
    void ShowWhatServes();
    void Speak();

    Canvas canvas;
    Control *knob = nullptr, *aimReadout = nullptr, *menu = nullptr, *map = nullptr, *save = nullptr, *talk = nullptr,
            *talkToAll = nullptr, *relaunch = nullptr, *retry = nullptr;
    bool shown = false;
    Vec2 moveInput{0};
    PadButton held = PadButton::None, tapped = PadButton::None; ///< taps last one frame
};

} // namespace Korvane::Controls
