#include "game/branches/PulseLight.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"

namespace Korvane::Monuments {

void PulseLight::Created()
{
    light = Object().Get<Light>();
    phase = EffectRandom().Range(0.0f, 6.28f);
}

void PulseLight::Update()
{
    if (light)
        light->Dim("pulse", 1 - depth * (0.5f + 0.5f * std::sin(Time::Now() * rate + phase)));
}

} // namespace Korvane::Monuments
