#include "game/debugtools/FlyCamera.h"

#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/physics/MovingBody.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/controls/KeyAxis.h"
#include "game/flight/Attitude.h"

namespace Korvane::DebugTools {
namespace {

using Controls::KeyAxis;

/// What stops the camera: the level and lifts, but no loose pieces.
std::vector<Collider*> WallsAt(Vec3 centre, float radius)
{
    std::vector<Collider*> found;
    Physics::OverlapAll(centre, radius, found, KorvaneLayers::StructureMask);
    std::erase_if(found, [](const Collider* collider) { return collider->Body() && !collider->Body()->IsKinematic(); });
    return found;
}

} // namespace

void FlyCamera::Started()
{
    if (!collide || collisionRadius <= 0)
        return;
    Object().SetLayer(KorvaneLayers::Player);
    probe = Object().GetOrAdd<SphereCollider>();
    probe->trigger = true;
    probe->Set(Zero, collisionRadius);
}

void FlyCamera::Disabled()
{
    if (captureMouse)
        Unlock();
}

void FlyCamera::ResetPose(Vec3 position, Quat rotation)
{
    Pose().SetPose(position, rotation);
    turnRate = Zero;
}

void FlyCamera::Lock() { Input::LockCursor(true); }
void FlyCamera::Unlock() { Input::LockCursor(false); }
bool FlyCamera::IsInsideGeometry() const { return !WallsAt(Pose().Position(), collisionRadius * 0.9f).empty(); }

void FlyCamera::Update()
{
    constexpr float LongestFrame = 0.05f; // a hitch must not throw the camera across the room
    const float seconds = std::min(Time::UnscaledDelta(), LongestFrame);
    UpdateMouse();
    if (numpadEnabled)
        UpdateNumpad(seconds);
    Move(seconds);
}

void FlyCamera::UpdateMouse()
{
    if (captureMouse && Input::Pressed(MouseButton::Left) && !Input::IsCursorLocked())
        Lock();
    if (captureMouse && Input::Pressed(Key::Escape))
        Unlock();
    if (!Input::Held(MouseButton::Right) && !(captureMouse && Input::IsCursorLocked()))
        return;
    Pose().SetRotation(glm::normalize(Pose().Rotation() * Flight::Attitude::Look(Input::MouseDelta() * lookSensitivity)));
}

void FlyCamera::UpdateNumpad(float seconds)
{
    const float pitch = KeyAxis(Key::Numpad8, Key::Numpad2);
    const Vec3 keys{invertNumpadPitch ? -pitch : pitch, KeyAxis(Key::Numpad6, Key::Numpad4), KeyAxis(Key::Numpad7, Key::Numpad9)};
    const Vec3 wanted = keys * Vec3{numpadTurnRate, numpadTurnRate, numpadRollRate};
    turnRate += (wanted - turnRate) * (1 - std::exp(-numpadResponse * seconds));

    Quat rotation = Pose().Rotation() * Flight::Attitude::Turn(turnRate * seconds);
    if (Input::Held(Key::Numpad5) && Flight::Attitude::Level(rotation, autoLevelRate, seconds))
        turnRate.z = 0;
    Pose().SetRotation(glm::normalize(rotation));
}

void FlyCamera::Move(float seconds)
{
    const Vec3 keys{KeyAxis(Key::D, Key::A), KeyAxis(Key::E, Key::Q), KeyAxis(Key::W, Key::S)};
    const float speed = moveSpeed * (Input::Held(Key::LeftShift) ? fastMultiplier : 1);
    const Vec3 delta = Pose().DirectionToWorld(Normalised(keys)) * speed * seconds;
    if (probe)
        MoveWithCollision(delta);
    else
        Pose().Translate(delta);
}

void FlyCamera::MoveWithCollision(Vec3 delta)
{
    const int steps = std::max(1, Ceil(glm::length(delta) / (collisionRadius * 0.5f)));
    for (int i = 0; i < steps; ++i) {
        Pose().Translate(delta / static_cast<float>(steps));
        Depenetrate();
    }
}

void FlyCamera::Depenetrate()
{
    constexpr int Passes = 3; // a corner has three walls
    constexpr float Clearance = 0.001f;
    for (int pass = 0; pass < Passes; ++pass) {
        bool moved = false;
        for (const Collider* wall : WallsAt(Pose().Position(), collisionRadius)) {
            Vec3 out;
            const float depth = Physics::Penetration(Pose().Position(), collisionRadius, *wall, out);
            if (depth > 0) {
                Pose().Translate(out * (depth + Clearance));
                moved = true;
            }
        }
        if (!moved)
            return;
    }
}

} // namespace Korvane::DebugTools
