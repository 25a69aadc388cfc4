#include "game/campaign/ExitPortal.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/fx/GlowPart.h"
#include "game/pilot/ScanTarget.h"

namespace Korvane::Gameplay {
namespace {

constexpr int SegmentCount = 24;

} // namespace

ExitPortal& ExitPortal::Create(SceneObject& parent, Vec3 position, Vec3 facing, float radius)
{
    SceneObject& object = SceneObject::Create("Exit Portal", parent);
    object.Pose().SetPose(position, LookRotation(facing));
    auto& portal = object.Add<ExitPortal>();
    portal.radius = radius;

    const auto material = FX::KorvaneMaterials::Glow(Green, 1);
    SceneObject& ring = SceneObject::Create("Ring", object);
    portal.ring = ring;
    const float size = radius / 1.5f;
    for (int i = 0; i < SegmentCount; ++i) {
        const float angle = 360.0f * i / SegmentCount, radians = glm::radians(angle);
        portal.segments.push_back(FX::GlowPart{.name = "Segment",
                                               .size = size * Vec3{i % 3 == 0 ? 0.28f : 0.20f, 0.14f, i % 2 == 0 ? 0.14f : 0.10f},
                                               .at = {std::cos(radians) * radius, std::sin(radians) * radius, 0},
                                               .turn = AngleAxis(angle, Forward)}
                                      .AddTo(ring, material));
    }
    portal.glow = object.Add<PointLight>(Green, 0, 10 * std::sqrt(size));
    portal.Apply(0.6f, 0.4f);
    ScanTarget::Create(object, position, ScanKind::Exit, "EXIT PORTAL");
    return portal;
}

void ExitPortal::Apply(float emissive, float light)
{
    for (const auto& segment : segments)
        if (segment)
            segment->overrides.Set("_Intensity", emissive);
    if (glow)
        glow->intensity = light;
}

void ExitPortal::Update()
{
    if (ring)
        ring->Pose().SetLocalRotation(ring->Pose().LocalRotation() * AngleAxis((IsOpen ? 140 : 15) * Time::Delta(), Forward));
    if (IsOpen) {
        const float pulse = 0.5f + 0.5f * std::sin(6 * Time::Now());
        Apply(1.65f + 0.35f * pulse, 4.5f + 1.5f * pulse);
    }
}

bool ExitPortal::Contains(Vec3 worldPos) const
{
    const Vec3 local = Pose().PointToLocal(worldPos);
    return std::abs(local.z) < std::max(0.4f * radius, 1.0f) && local.x * local.x + local.y * local.y < radius * radius;
}

} // namespace Korvane::Gameplay
