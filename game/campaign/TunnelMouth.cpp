#include "game/campaign/TunnelMouth.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"

namespace Korvane::Gameplay {

TunnelMouth& TunnelMouth::Create(SceneObject& parent, Vec3 centre, Vec3 outward, float halfWidth, float halfHeight)
{
    SceneObject& object = SceneObject::Create("Tunnel Mouth", parent);
    object.Pose().SetPose(centre, LookRotation(outward));
    auto& mouth = object.Add<TunnelMouth>();
    mouth.halfWidth = halfWidth;
    mouth.halfHeight = halfHeight;
    return mouth;
}

Vec3 TunnelMouth::Point(float degrees) const
{
    const float angle = glm::radians(degrees);
    return Pose().Position() + Pose().Right() * (std::cos(angle) * halfWidth) + Pose().Up() * (std::sin(angle) * halfHeight);
}

bool TunnelMouth::InSight(Vec3 from) const
{
    constexpr float Outside = 1, TowardRim = 0.6f;
    const Vec3 centre = Pose().Position() + Pose().Forward() * Outside, across = Pose().Right() * (TowardRim * halfWidth),
               along = Pose().Up() * (TowardRim * halfHeight);
    return std::ranges::any_of(std::array{centre, centre + across, centre - across, centre + along, centre - along},
                               [&](Vec3 target) { return !Physics::Line(from, target, KorvaneLayers::WallMask); });
}

float TunnelMouth::Visibility(Vec3 from)
{
    constexpr float LookSeconds = 0.15f, FadeRate = 4;
    if (Time::Now() >= nextCheck) {
        nextCheck = Time::Now() + LookSeconds;
        inSight = InSight(from);
    }
    return shown = MoveToward(shown, inSight ? 1.0f : 0.0f, FadeRate * Time::Delta());
}

} // namespace Korvane::Gameplay
