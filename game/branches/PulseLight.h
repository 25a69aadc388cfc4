#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Engine {
class Light;
}

namespace Korvane::Monuments {

/// Lets the light on its object breathe.
class PulseLight : public Component {
public:
    float rate = 1.1f;   ///< radians a second
    float depth = 0.45f; ///< what it loses at its darkest, as a share

protected:
    void Created() override;
    void Update() override;

private:
    Ref<Light> light;
    float phase = 0;
};

} // namespace Korvane::Monuments
