#include "game/enemies/OrbitBreakRing.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/LineRenderer.h"
#include "game/fx/KorvaneMaterials.h"

namespace Korvane::Gameplay {

void OrbitBreakRing::Spawn(Vec3 center, float radius)
{
    if (radius < 0.5f)
        return;
    SceneObject& object = SceneObject::Create("WardenOrbitBreakRing");
    object.Pose().SetPosition(center);
    auto& line = object.Add<LineRenderer>();
    line.MakeRing(radius, 48);
    line.width = 0.45f;
    line.material = FX::KorvaneMaterials::Beam({0.82f, 0.24f, 1, 0.95f}, 4, 1, 0);
    object.Add<OrbitBreakRing>().line = line;
}

void OrbitBreakRing::Update()
{
    t += Time::Delta();
    const float k = Clamp01(t / Duration);
    Pose().SetLocalScale({1 + 0.18f * k, 1, 1 + 0.18f * k});
    if (line) {
        line->width = 0.55f - 0.53f * k;
        line->startColor.a = line->endColor.a = 1 - k; // the beam fades with its square
    }
    if (t >= Duration)
        Object().Destroy();
}

} // namespace Korvane::Gameplay
