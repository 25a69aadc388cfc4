#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/render/Camera.h"
#include "game/common/Korvane.h"

namespace Korvane::Flight {
class ShipFlightController;
}
namespace Korvane::Gameplay {
class PlayerVitals;
}

namespace Korvane::Weapons {

class MissileProjectile;

/// The view from a guided missile's nose. While it runs, the pilot steers the missile instead of the craft and sets it
/// off with any trigger. It ends with the missile, or when the pilot's hull is hit. At most one exists.
class GuidedMissileView : public Component {
public:
    static void Begin(MissileProjectile& missile, Camera& cockpit);
    static void Abort(); ///< back into the cockpit; the missile flies straight on
    static bool Flying() { return static_cast<bool>(current); }
    static float TimeLeft(); ///< 1..0 of the missile's fuel; 0 without one

protected:
    void Update() override;
    void LateUpdate() override;

private:
    Camera& MakeCamera();
    void Place();
    bool Lost() const; ///< the missile is gone
    Vec2 ReadTurn() const;
    bool TriggerPressed() const;

    Ref<Camera> cam, cockpit;
    int cockpitMask = -1; ///< what the cockpit's camera saw before
    Ref<MissileProjectile> missile;
    Ref<Flight::ShipFlightController> ship;
    Ref<Gameplay::PlayerVitals> vitals;
    Quat aim{1, 0, 0, 0}; ///< where the view looks and the missile is to fly
    float startedAt = 0, nextSend = 0;

    static inline Ref<GuidedMissileView> current;
};

} // namespace Korvane::Weapons
