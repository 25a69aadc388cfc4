#include "game/city/RedBeaconFlasher.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Renderer.h"

namespace Korvane::Monuments {

void RedBeaconFlasher::Update()
{
    constexpr Color On{1, 0.08f, 0.04f, 1}, Off{0.05f, 0.01f, 0.01f, 1};
    const bool lit = IsLit(Time::Now(), phase);
    auto* lamp = Object().Get<Renderer>();
    if (!lamp || std::exchange(lastOn, lit) == lit)
        return;
    lamp->overrides.Set("_Color", lit ? On : Off);
    lamp->overrides.Set("_Intensity", lit ? 5.4f : 0.04f);
}

} // namespace Korvane::Monuments
