#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>

namespace Korvane::Flight {
class ShipFlightController;
}
namespace Korvane::Weapons {
class LaserWeapon;
}

namespace Korvane::Gameplay {

class MissionController;
class PlayerVitals;

/// What the pilot reads while flying. Stands on the cockpit camera.
class CockpitHud : public Component {
public:
    void ResetRun();
    static std::string RestartHint(bool complete); ///< what the keys do now that the level is over

protected:
    void Started() override;
    void Gui() override;

private:
    void DrawCrosshair(Vec2 centre);
    void DrawKeys();
    void DrawVitals(const PlayerVitals& vitals);
    void DrawFlight(const Flight::ShipFlightController& ship);
    void DrawWeapon(Weapons::LaserWeapon& gun);
    void DrawMission(const MissionController& mission);
    void DrawBosses();
    void DrawEnd(const MissionController* mission);
    void DrawMessages();

    Ref<PlayerVitals> vitals;
    Ref<Flight::ShipFlightController> craft;
    Ref<Weapons::LaserWeapon> weapon;
    float runBegan = 0, keysShown = 0; ///< seconds
};

} // namespace Korvane::Gameplay
