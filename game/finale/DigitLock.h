#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/blast/IShotReceiver.h"

namespace Engine {
class MeshRenderer;
class TextMesh;
} // namespace Engine

namespace Korvane::Gameplay {

class VolatileCore;

/// One digit of a volatile core's kill code: each shot at it counts on by one.
class DigitLock : public Component, public Weapons::IShotReceiver {
public:
    static constexpr float ShotsApart = 0.12f; ///< seconds; a burst or a beam counts once

    static DigitLock& Create(SceneObject& parent, VolatileCore& owner, int index, Vec3 localPos, Quat localRot);
    void Refresh(int digit, bool right);
    void OnShot(Vec3 point, Vec3 direction) override;

private:
    Ref<VolatileCore> owner;
    int index = 0;
    Ref<TextMesh> label;
    Ref<MeshRenderer> bar;
    float lastShot = -10; ///< game time
};

} // namespace Korvane::Gameplay
