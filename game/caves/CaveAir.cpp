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

constexpr float ShaftSeenFrom = 16; ///< metres; at twice that it is gone: walls don't spare the work of drawing it

} // namespace

void CaveAir::Add(const Light& lamp, FX::GodRayVolume* shaft) { caverns.push_back({lamp, shaft, lamp.intensity}); }

void CaveAir::Started() { Scenes::Around().fogDensity = Density; }

void CaveAir::Update()
{
    const Camera* eye = Eye::Now();
    if (!eye)
        return;
    Vec3 mixed{0};
    float weights = 0;
    for (const Cavern& cavern : caverns) {
        if (!cavern.lamp)
            continue;
        const Vec3 color = Light::Linear(cavern.lamp->ShownColor());
        const float level = cavern.lamp->ShownIntensity() / cavern.strength;
        const Vec3 way = cavern.lamp->Pose().Position() - eye->Pose().Position();
        const float squared = glm::dot(way, way), near = 1 / (1 + squared), weight = near * near;
        mixed += color * (level * weight);
        weights += weight;
        if (cavern.shaft)
            cavern.shaft->SetLevel(level * Clamp01(2 - std::sqrt(squared) / ShaftSeenFrom), Color(color, 1));
    }
    if (weights > 0)
        Scenes::Around().fogColor = Color(mixed * (Brightness / weights), 1);
}

} // namespace Korvane::Sandbox
