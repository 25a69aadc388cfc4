#include "game/branches/WarningFlasher.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/campaign/MissionController.h"

namespace Korvane::Monuments {

void WarningFlasher::Set(Color toColor, float phaseRadians)
{
    light = Object().Get<Light>();
    color = toColor;
    phase = phaseRadians;
}

float WarningFlasher::Level(float time, float phase, bool escaping)
{
    constexpr float Rate = 1.6f; // flashes a second
    const float wave = 0.5f + 0.5f * std::sin((escaping ? 2 : 1) * time * Rate * 6.2832f + phase);
    return wave * wave * wave * wave;
}

void WarningFlasher::LateUpdate()
{
    constexpr float Ember = 0.2f; // brightness left between two flashes, so that a tunnel without another light isn't black
    if (!light)
        return;
    const auto* mission = Gameplay::MissionController::Current();
    const bool escaping = mission && mission->CurrentPhase == Gameplay::MissionController::Phase::Escape;
    light->color = color;
    light->Dim("warning", (escaping ? 1.5f : 1) * glm::mix(Ember, 1.0f, Level(Time::Now(), phase, escaping)));
}

} // namespace Korvane::Monuments
