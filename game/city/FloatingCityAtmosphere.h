#pragma once
#include "engine/core/Component.h"
#include "engine/core/Scenes.h"
#include "game/common/Korvane.h"

namespace Engine {
class Light;
}

namespace Korvane::Monuments {

/// The air of the floating city: a dark sky, embers of cloud far below, haze that thickens toward them. Stands on the city's
/// root. Who dives below the clouds comes out over the hub. What was there before returns when it ends.
class FloatingCityAtmosphere : public Component {
public:
    static constexpr float WarningY = -85, PortalY = -135, DebrisKillY = -165;

    Ref<Light> keySun;

    void Apply();

protected:
    void Disabled() override { Restore(); }
    void Update() override;

private:
    void Restore();

    std::shared_ptr<Material> sky;
    Surroundings before;
    float killYBefore = 0;
    bool applied = false, warnedLow = false, portalTriggered = false;
};

} // namespace Korvane::Monuments
