#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/render/Enrolled.h"

namespace Engine {

/// An eye. Cameras draw in order, each over what is there.
class Camera : public Component, public Enrolled<Camera> {
public:
    enum class Clear { Sky, Color, Depth, Nothing };

    float fieldOfView = 60; ///< vertical, degrees
    float nearest = 0.05f, farthest = 1000;
    int order = 0;
    int mask = -1; ///< layers it sees; 0 draws nothing
    Clear clear = Clear::Color;
    Color background{0, 0, 0, 1};
    bool bloom = true;
    float distortion = 0; ///< of the lens, −1..1
    bool main = false;    ///< `Main` finds it

    Mat4 Projection() const; ///< depth is 1 at the near plane and 0 at the far one
    /// Pixels from the top left corner and the distance ahead; behind the camera the distance is negative.
    Vec3 ToScreen(Vec3 world) const;
    struct Ray {
        Vec3 origin, direction;
    };
    Ray ThroughScreen(Vec2 pixels) const;

    /// The first active camera marked as main, or none.
    static Camera* Main();
};

} // namespace Engine
