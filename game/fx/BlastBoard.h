#pragma once
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "game/common/Korvane.h"

#include <functional>
#include <string>

namespace Engine {
class Camera;
class MeshRenderer;
class SceneObject;
} // namespace Engine

namespace Korvane::FX {

/// A painted board of a staged blast. It faces the eye, lives its own short time and is pulled a little toward the
/// viewer, so that what burns doesn't vanish in the wreck.
class BlastBoard {
public:
    enum class Kind { Fireball, Ring, Flare, Glow }; ///< the explosion shader's modes
    using Course = std::function<float(float)>;      ///< over 0..1 of the board's life

    struct Look {
        Kind kind;
        Color tint{1};
        float born = 0, life = 1; ///< seconds of the blast's time
        float lift = 0;           ///< metres toward the viewer, but never more than 40 % of the way
        Course size, power;       ///< metres across; brightness
    };

    BlastBoard(SceneObject& blast, std::string name, Vec3 place, Look itsLook);

    void Step(float time, const Camera* eye);
    void MoveTo(Vec3 place) { at = place; }

    /// Fast at first, then ever slower, 0..1.
    static float Out(float x, float power);
    /// How a fireball of that diameter swells, and the glow around it.
    static Course Swelling(float diameter);
    static Course Halo(float diameter);

private:
    Look look;
    Vec3 at;
    float roll;
    Ref<MeshRenderer> renderer;
};

} // namespace Korvane::FX
