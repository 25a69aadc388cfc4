#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

class HoloCanvas;

/// The navigation radar on the cockpit camera.
class NavRadar : public Component {
public:
    /// The cockpit tells each frame which way it leads the pilot.
    static void ReportWaypoint(Vec3 /*world*/, Color /*col*/) {}
    void DrawDisc(HoloCanvas& /*c*/) {} ///< on the canvas' radar floor; the cockpit calls it while it draws
};

} // namespace Korvane::Gameplay
