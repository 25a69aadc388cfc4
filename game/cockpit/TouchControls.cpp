#include "game/cockpit/TouchControls.h"

#include "engine/app/App.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Settings.h"
#include "engine/gui/Gui.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "game/common/Focus.h"
#include "game/common/KorvaneLayers.h"
#include "game/controls/Pad.h"
#include "game/enemies/VoxelDroneAI.h"

namespace Korvane::Controls {

using Phase = TouchPoint::Phase;

#ifdef __ANDROID__
bool TouchControls::OnPhone = true;
#else
bool TouchControls::OnPhone = false;
#endif

void TouchControls::AutoSpawn()
{
    if (!OnPhone || FindFirst<TouchControls>())
        return;
    SceneObject& object = SceneObject::Create("TouchControls");
    object.KeepAcrossScenes();
    object.Add<TouchControls>();
}

void TouchControls::Created() { BuildUI(); }
void TouchControls::Destroyed() { Pad::Touch.reset(); }

TouchControls::Control& TouchControls::CreateCircle(const char* name, Vec2 anchor, Vec2 position, Vec2 size, Color color,
                                                    std::function<void(const Canvas::Finger&)> onFinger, const char* label,
                                                    int fontSize)
{
    return canvas.Add({.name = name,
                       .anchor = anchor,
                       .position = position,
                       .size = size,
                       .color = color,
                       .label = label,
                       .labelSize = fontSize,
                       .onFinger = std::move(onFinger)});
}

void TouchControls::BuildUI()
{
    constexpr Vec2 LowerLeft{0, 0}, Bottom{0.5f, 0}, LowerRight{1, 0}, UpperLeft{0, 1}, UpperRight{1, 1};
    constexpr Color Cyan{0.2f, 0.9f, 1, 0.3f}, Pale{1, 1, 1, 0.2f};
    const auto hold = [](bool& held) { return [&held](const Canvas::Finger& finger) { held = finger.phase != Phase::Ended; }; };
    const auto tap = [](auto act) {
        return [act](const Canvas::Finger& finger) {
            if (finger.phase == Phase::Began)
                act();
        };
    };
    const auto press = [&](bool& pressed) { return tap([&pressed] { pressed = true; }); };
    const auto aim = [this](const Canvas::Finger& finger) { Aim(finger.moved); };
    const auto fireAndAim = [this](const Canvas::Finger& finger) {
        fireHeld = finger.phase != Phase::Ended;
        Aim(finger.moved);
    };

    // Later ones lie above earlier ones and take the finger first.
    Control& stick = CreateCircle("LeftStick", LowerLeft, {220, 220}, {220, 220}, {1, 1, 1, 0.14f},
                                  [this](auto& finger) { MoveStick(finger); });
    knob = &CreateCircle("Knob", {0.5f, 0.5f}, {0, 0}, {90, 90}, {0.2f, 0.9f, 1, 0.45f});
    knob->on = &stick;
    CreateCircle("UpButton", LowerLeft, {130, 410}, {130, 100}, Cyan, hold(upHeld), "UP", 24);
    CreateCircle("DownButton", LowerLeft, {300, 410}, {130, 100}, Cyan, hold(downHeld), "DOWN", 24);
    CreateCircle("RightAimPad", {0.75f, 0.5f}, {0, 0}, {0, 0}, Color{0}, aim).stretch = {0.5f, 1};
    CreateCircle("FireButton", LowerRight, {-210, 230}, {170, 170}, {1, 0.25f, 0.35f, 0.45f}, fireAndAim, "FIRE", 28);
    CreateCircle("CycleButton", LowerRight, {-210, 85}, {110, 70}, Pale, press(cyclePressed), "WPN", 20);
    CreateCircle("MissileButton", LowerRight, {-400, 150}, {120, 120}, {1, 0.6f, 0.2f, 0.4f}, press(missilePressed), "MSL", 24);
    CreateCircle("AimSlower", UpperRight, {-390, -60}, {110, 70}, Pale, tap([this] { NudgeAim(-AimStep); }), "-", 34);
    aimReadout = &CreateCircle("AimReadout", UpperRight, {-250, -60}, {150, 70}, {0, 0, 0, 0.25f}, {}, "AIM", 22);
    CreateCircle("AimFaster", UpperRight, {-110, -60}, {110, 70}, Pale, tap([this] { NudgeAim(AimStep); }), "+", 34);
    relaunch = &CreateCircle("RelaunchButton", Bottom, {0, 190}, {420, 120}, {0.1f, 0.85f, 0.45f, 0.55f}, press(scanPressed),
                             "RELAUNCH", 40);
    relaunch->shown = false;
    CreateCircle("ScanButton", LowerRight, {-210, 400}, {130, 80}, Cyan, press(scanPressed), "SCAN / OK", 20);
    CreateCircle("MenuButton", UpperLeft, {110, -60}, {150, 70}, Pale, press(menuPressed), "MENU", 22);

    aimDegreesPerInch = Settings::GetFloat(AimPref, aimDegreesPerInch);
    NudgeAim(0);
}

void TouchControls::MoveStick(const Canvas::Finger& finger)
{
    const Vec2 reach = finger.phase == Phase::Ended ? Vec2{0} : finger.point;
    moveInput = reach / std::max(glm::length(reach), stickRadius);
    knob->position = moveInput * stickRadius;
}

void TouchControls::Aim(Vec2 pixels)
{
    constexpr float Believable = 50, Usual = 400; // dots an inch; some phones don't know theirs
    const float dots = Input::DotsPerInch();
    Pad::TouchLookDegrees += pixels * aimDegreesPerInch / (dots > Believable ? dots : Usual);
}

void TouchControls::NudgeAim(float by)
{
    aimDegreesPerInch = std::clamp(aimDegreesPerInch + by, AimMin, AimMax);
    Settings::SetFloat(AimPref, aimDegreesPerInch);
    aimReadout->label = fmt::format("AIM {}", Round(aimDegreesPerInch));
}

void TouchControls::LetGo()
{
    canvas.LetGo();
    moveInput = knob->position = Vec2{0};
    fireHeld = upHeld = downHeld = false;
    cyclePressed = menuPressed = scanPressed = missilePressed = false;
    Pad::TouchLookDegrees = Vec2{0};
    Pad::Touch.reset();
}

void TouchControls::Update()
{
    const Vec2 screen{App::Width(), App::Height()};
    shown = OnPhone && !Focus::InMenu();
    if (!shown)
        return LetGo();

    canvas.Fit(screen, {0, 0, screen.x, screen.y}); // the whole screen: SDL doesn't say where a notch is
    relaunch->shown = Focus::endScreenReady;
    canvas.Touch(Input::Touches());
    Speak();
}

/// The layout of a real pad, so that all who read one understand.
void TouchControls::Speak()
{
    PadState pad{.move = moveInput, .leftTrigger = downHeld ? 1.0f : 0.0f};
    const std::pair<bool&, PadButton> taps[] = {{cyclePressed, PadButton::Y},
                                                {menuPressed, PadButton::Menu},
                                                {scanPressed, PadButton::A},
                                                {missilePressed, PadButton::RB}};
    for (const auto& [tapped, button] : taps)
        if (std::exchange(tapped, false))
            pad.pressed |= button;
    pad.held = pad.pressed;
    if (fireHeld || EnemyInSights())
        pad.held |= PadButton::RT;
    if (upHeld)
        pad.held |= PadButton::LB;
    Pad::Touch = pad;
}

bool TouchControls::EnemyInSights() const
{
    const Camera* eye = Camera::Main();
    if (!eye)
        return false;
    const Vec3 from = eye->Pose().Position(), forward = eye->Pose().Forward();
    return std::ranges::any_of(Gameplay::VoxelDroneAI::Active, [&](const Ref<Gameplay::VoxelDroneAI>& drone) {
        if (!drone)
            return false;
        const Vec3 at = drone->Pose().Position(), way = at - from;
        const float ahead = glm::dot(way, forward);
        return ahead >= 1 && ahead <= autoFireRange && glm::length(way - forward * ahead) <= drone->bodyRadius + autoFireSlack &&
               !Physics::Line(from, at, KorvaneLayers::WallMask);
    });
}

void TouchControls::Gui()
{
    constexpr int BelowOtherText = 500;
    if (!shown)
        return;
    Gui::SetDepth(BelowOtherText);
    canvas.Draw();
}

} // namespace Korvane::Controls
