#include "game/fx/BlastRing.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/MeshRenderer.h"
#include "game/fx/KorvaneMaterials.h"

namespace Korvane::FX {

namespace {

constexpr float Brightness = 5;

}

void BlastRing::Init(Color color, float scale)
{
    duration = 0.42f * std::sqrt(scale);
    maxSize = 9 * scale;
    material = KorvaneMaterials::ScanPulse(color);
    material->Set("_Intensity", Brightness);
    auto& ball = Object().Add<MeshRenderer>();
    ball.mesh = KorvaneMaterials::UnitSphere();
    ball.material = material;
    ball.castsShadows = ball.receivesShadows = false;
    Pose().SetLocalScale(0.6f);
}

void BlastRing::Update()
{
    age += Time::Delta();
    if (age >= duration)
        return Object().Destroy();
    const float left = 1 - age / duration, size = maxSize * (1 - left * left);
    Pose().SetLocalScale({size, size * 0.22f, size});
    material->Set("_Intensity", Brightness * std::pow(left, 1.6f));
}

} // namespace Korvane::FX
