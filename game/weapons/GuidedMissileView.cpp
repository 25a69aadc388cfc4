/*
 * Lets the pilot fly a missile from its nose. Begin builds a view with its own camera, blanks the
 * cockpit's and takes the ship's controls away; Abort undoes all of this and is the one way out,
 * whether the missile is lost, set off by hand, or the pilot is hit. In between, Update turns the
 * aim and steers the missile by it, and LateUpdate moves the camera along. At most one view is
 * current, and one that no longer is does nothing.
 */
#include "game/weapons/GuidedMissileView.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "game/common/Eye.h"
#include "game/common/Focus.h"
#include "game/controls/KeyAxis.h"
#include "game/controls/Pad.h"
#include "game/controls/PadMap.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/PlayerVitals.h"
#include "game/weapons/MissileProjectile.h"

namespace Korvane::Weapons {

using namespace Controls;

void GuidedMissileView::Begin(MissileProjectile& missile, Camera& cockpit)
{
    // An earlier view must give back the cockpit's mask first, or the new camera would copy an
    // empty one.
    Abort();
    auto& view = SceneObject::Create("Guided Missile View").Add<GuidedMissileView>();
    current = view;
    view.missile = missile;
    view.cockpit = cockpit;
    view.ship = cockpit.Object().GetInParents<Flight::ShipFlightController>();
    // Ship and vitals may both be missing; each later use checks for that.
    view.vitals = cockpit.Object().GetInParents<Gameplay::PlayerVitals>();
    if (view.vitals) { // back to what needs the pilot
        view.vitals->HullHit.Add(view, Abort);
        view.vitals->Revived.Add(view, Abort);
    }
    view.cam = view.MakeCamera();
    Eye::guest = view.cam;
    // Only after MakeCamera, which copies the mask that is emptied here. The old value is kept for
    // Abort.
    view.cockpitMask = std::exchange(cockpit.mask, 0);
    view.aim = LookRotation(missile.Direction(), cockpit.Pose().Up());
    view.startedAt = Time::Now();
    if (view.ship)
        view.ship->controlsEnabled = false;
    view.Place();
}

/// Sees what the cockpit's camera sees.
Camera& GuidedMissileView::MakeCamera()
{
    auto& made = Object().Add<Camera>();
    made.fieldOfView = cockpit->fieldOfView;
    made.farthest = cockpit->farthest;
    made.order = cockpit->order + 1;
    made.mask = cockpit->mask;
    made.clear = cockpit->clear;
    made.background = cockpit->background;
    made.distortion = cockpit->distortion;
    return made;
}

void GuidedMissileView::Abort()
{
    // Cleared before anything else, so a second call finds no view and restores nothing twice.
    const Ref<GuidedMissileView> view = std::exchange(current, nullptr);
    Eye::guest = nullptr;
    if (!view)
        return;
    // Its own heading becomes its goal, so it flies straight on instead of still turning towards
    // the last aim.
    if (view->missile)
        view->missile->SteerTo(view->missile->Direction());
    if (view->cockpit)
        view->cockpit->mask = view->cockpitMask;
    // A dead pilot doesn't get the controls back; a ship without vitals counts as alive.
    if (view->ship)
        view->ship->controlsEnabled = !view->vitals || !view->vitals->Dead();
    view->cam->SetEnabled(false); // this frame shows the cockpit already
    view->Object().Destroy();
}

float GuidedMissileView::TimeLeft() { return current && current->missile ? current->missile->LifeFraction() : 0; }

bool GuidedMissileView::Lost() const { return !missile || !missile->Active(); }

void GuidedMissileView::Place()
{
    constexpr float AheadOfNose = 0.15f;
    // Faces the aim and not the missile's heading, so the view answers the pilot's hand directly.
    Pose().SetPose(missile->Pose().Position() + missile->Direction() * AheadOfNose, aim);
}

void GuidedMissileView::Update()
{
    constexpr float LaunchPress = 0.2f; // seconds in which the press that launched it doesn't count
    constexpr float SendSeconds = 0.1f;
    // A view that has been replaced or ended must not steer any more.
    if (current != this)
        return;
    if (Lost())
        return Abort();
    const bool inMenu = Focus::InMenu();
    // In a menu the aim stands still, but the missile is still steered towards it and still
    // reported.
    const Vec2 turn = inMenu ? Vec2{0} : ReadTurn();
    // Multiplied from the right, the turns go about the view's own axes, however it is tilted.
    // Normalising keeps rounding errors from building up over many frames.
    aim = glm::normalize(aim * AngleAxis(turn.x, Up) * AngleAxis(turn.y, Right));
    missile->SteerTo(aim * Forward);
    if (Time::Now() >= nextSend) {
        nextSend = Time::Now() + SendSeconds;
        Fired(MissileSteered{missile->NetSeq, missile->Pose().Position(), missile->Direction()});
    }
    if (!inMenu && Time::Now() > startedAt + LaunchPress && TriggerPressed()) {
        missile->DetonateNow();
        Abort();
    }
}

void GuidedMissileView::LateUpdate()
{
    if (current != this)
        return;
    // Asked again, since the missile may have burst after Update, and Place reads it without a
    // check.
    if (Lost())
        Abort();
    else
        Place();
}

/// Yaw and pitch of this frame, degrees.
Vec2 GuidedMissileView::ReadTurn() const
{
    constexpr float DefaultSensitivity = 0.12f;
    constexpr float KeyRate = 130, MostRate = 220; // degrees a second
    const float seconds = Time::Delta();
    Vec2 turn{0};
    // Mouse and touch give the way moved in this frame, so they are not multiplied by its length;
    // keys and stick give a speed and are.
    if (Input::IsCursorLocked())
        turn += (ship ? ship->lookSensitivity : DefaultSensitivity) * Input::MouseDelta() * Vec2{1, -1};
    turn += Pad::TouchLookDegrees * Vec2{1, -1};
    const float pitch = KeyAxis(Key::Numpad8, Key::Numpad2);
    turn += seconds * KeyRate * Vec2{KeyAxis(Key::Numpad6, Key::Numpad4), ship && ship->invertNumpadPitch ? -pitch : pitch};
    turn += seconds * PadMap::AimRate(Pad::State().look);
    const float length = glm::length(turn), most = MostRate * seconds;
    // Limits all inputs together and keeps the direction: in a frame of 1/60 second at most about
    // 3.7 degrees. A turn of zero never gets to the division.
    return length > most ? turn * (most / length) : turn;
}

bool GuidedMissileView::TriggerPressed() const
{
    return Input::Pressed(MouseButton::Left) || Input::Pressed(MouseButton::Right) || Input::Pressed(Key::Space) ||
           Input::Pressed(Key::C) || Pad::State().Pressed(PadButton::RB | PadButton::RT);
}

} // namespace Korvane::Weapons
