#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"
#include "game/fx/Bursts.h"

namespace Engine {
class PointLight;
}

namespace Korvane::FX {

/// A lamp that flares up and dies down, again and again, wherever something flashes.
class FlashLight : public Component {
public:
    bool Busy() const;
    float StartTime() const { return start; }
    void Play(Vec3 position, const Gleam& gleam);

protected:
    void Created() override;
    void Update() override;

private:
    Ref<PointLight> light;
    float start = 0, duration = 0, peak = 0;
};

} // namespace Korvane::FX
