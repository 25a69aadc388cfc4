#pragma once
#include "game/building/LevelAir.h"

namespace Engine {
class Light;
}

namespace Korvane::Monuments {

/// The air of the floating city: a dark sky, embers of cloud far below, haze that thickens toward them. A pilot who dives below
/// the clouds comes out over the hub.
class FloatingCityAtmosphere : public Building::LevelAir {
public:
    static constexpr float WarningY = -85, PortalY = -135, DebrisKillY = -165;

    Ref<Light> keySun;

    void Apply();

protected:
    void Update() override;

private:
    bool warnedLow = false, portalTriggered = false;
};

} // namespace Korvane::Monuments
