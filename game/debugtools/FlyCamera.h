#pragma once
#include "engine/core/SceneObject.h"
#include "engine/physics/SphereCollider.h"
#include "game/common/Korvane.h"

namespace Korvane::DebugTools {

/// A developer's free camera: flies its object by keys and mouse, also while the game stands still, and keeps it out
/// of walls.
class FlyCamera : public Component {
public:
    float moveSpeed = 6, fastMultiplier = 4;
    float lookSensitivity = 0.12f; ///< degrees a mouse count
    bool captureMouse = false;     ///< a click hides the cursor, and from then on the mouse steers
    bool numpadEnabled = true;
    float numpadTurnRate = 110, numpadRollRate = 130; ///< degrees a second
    float numpadResponse = 9;                         ///< how fast turning follows the keys, a second
    bool invertNumpadPitch = false;
    float autoLevelRate = 75; ///< degrees a second
    bool collide = true;
    float collisionRadius = 0.35f;

    void ResetPose(Vec3 position, Quat rotation);
    static void Lock();
    static void Unlock();
    bool IsInsideGeometry() const;

protected:
    void Started() override;
    void Update() override;
    void Disabled() override;

private:
    void UpdateMouse();
    void UpdateNumpad(float seconds);
    void Move(float seconds);
    void MoveWithCollision(Vec3 delta);
    void Depenetrate();

    Ref<SphereCollider> probe;
    Vec3 turnRate{0}; ///< pitch, yaw, roll
};

} // namespace Korvane::DebugTools
