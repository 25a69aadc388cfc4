#include "game/caves/CaveAir.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/render/Light.h"
#include "game/common/Eye.h"
#include "game/fx/GodRayVolume.h"

namespace Korvane::Sandbox {
namespace {

constexpr float Density = 0.024f;    ///< the far end of a large cavern loses half its contrast
constexpr float Brightness = 0.019f; ///< of haze that a lamp shines through

/// How much of a shaft of light the eye sees. Far away it fades to nothing, since walls don't spare the work of drawing it;
/// from within, it must not wash out the cavern.
float Visibility(const FX::GodRayVolume& shaft, Vec3 eye, float toLamp)
{
    constexpr float FadesFrom = 16, Within = 0.25f, Edge = 3; // metres, share, metres
    return Clamp01(2 - toLamp / FadesFrom) * glm::mix(Within, 1.0f, Clamp01(shaft.ClosestDistanceTo(eye) / Edge));
}

} // namespace

void CaveAir::Add(const Light& lamp, FX::GodRayVolume* shaft) { caverns.push_back({lamp, shaft, lamp.intensity}); }

void CaveAir::Started() { Scenes::Around().fogDensity = Density; }

void CaveAir::Update()
{
    const Camera* camera = Eye::Now();
    if (!camera)
        return;
    const Vec3 eye = camera->Pose().Position();
    Vec3 mixed{0};
    float weights = 0;
    for (const Cavern& cavern : caverns) {
        if (!cavern.lamp)
            continue;
        const Vec3 color = Light::Linear(cavern.lamp->ShownColor());
        const float level = cavern.lamp->ShownIntensity() / cavern.strength;
        const float distance = glm::distance(cavern.lamp->Pose().Position(), eye), weight = std::pow(1 + distance, -4.0f);
        mixed += color * (level * weight);
        weights += weight;
        if (cavern.shaft)
            cavern.shaft->SetLevel(level * Visibility(*cavern.shaft, eye, distance), Color(color, 1));
    }
    if (weights > 0)
        Scenes::Around().fogColor = Color(mixed * (Brightness / weights), 1);
}

} // namespace Korvane::Sandbox
