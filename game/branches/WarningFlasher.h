#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class Light;
}

namespace Korvane::Monuments {

/// Makes the light on its object a warning lamp: it glimmers, with a short flash now and then; brighter and faster in an escape.
class WarningFlasher : public Component {
public:
    void Set(Color toColor, float phaseRadians);
    static float Level(float time, float phase, bool escaping); ///< 0..1

protected:
    void LateUpdate() override;

private:
    Ref<Light> light;
    Color color{1};
    float phase = 0;
};

} // namespace Korvane::Monuments
