#include "game/campaign/RobotArm.h"

#include "engine/core/Angles.h"
#include "engine/core/Time.h"
#include "game/campaign/CodeShard.h"
#include "game/fx/GlowPart.h"

namespace Korvane::Gameplay {
namespace {

SceneObject& Joint(SceneObject& parent, const char* name, Vec3 at)
{
    SceneObject& joint = SceneObject::Create(name, parent);
    joint.Pose().SetLocalPosition(at);
    return joint;
}

/// The corner between the two sides `a` and `b` of a triangle, degrees.
float Corner(float a, float b, float opposite)
{
    return glm::degrees(Acos(std::clamp((a * a + b * b - opposite * opposite) / (2 * a * b), -1.0f, 1.0f)));
}

} // namespace

void RobotArm::Build(SceneObject& at, Color beaconColor)
{
    using FX::GlowPart;
    const auto steel = Material::Create("Korvane/Lit", "M_AnchorArmSteel");
    steel->Set("_BaseColor", Color{0.2f, 0.23f, 0.28f, 1});
    steel->Set("_Metallic", 0.72f);
    steel->Set("_Smoothness", 0.55f);
    const auto gold = FX::KorvaneMaterials::Glow(CodeShard::Gold, 1.35f);

    socket = at;
    SceneObject& base = Joint(at, "Anchor Arm Base", {2.15f, 0, 0});
    GlowPart{.name = "Pedestal", .size = Vec3{0.45f}}.AddTo(base, steel);
    shoulder = Joint(base, "ShoulderPivot", {0, 0.25f, 0});
    GlowPart{.name = "UpperArm", .size = {0.22f, 0.22f, UpperArmLen}, .at = {0, 0, UpperArmLen / 2}}.AddTo(*shoulder, steel);
    GlowPart{.name = "UpperStripe", .size = {0.08f, 0.05f, 0.72f * UpperArmLen}, .at = {0, 0.12f, UpperArmLen / 2}}.AddTo(
        *shoulder, gold);
    elbow = Joint(*shoulder, "ElbowPivot", {0, 0, UpperArmLen});
    GlowPart{.name = "ElbowJoint", .size = Vec3{0.26f}}.AddTo(*elbow, steel);
    GlowPart{.name = "Forearm", .size = {0.18f, 0.18f, ForearmLen}, .at = {0, 0, ForearmLen / 2}}.AddTo(*elbow, steel);
    wrist = Joint(*elbow, "WristPivot", {0, 0, ForearmLen});
    GlowPart{.name = "WristHousing", .size = Vec3{0.22f}}.AddTo(*wrist, steel);
    beacon = GlowPart{.name = "StatusBeacon", .size = {0.1f, 0.08f, 0.1f}, .at = {0, 0.14f, 0}}.AddTo(
        *wrist, FX::KorvaneMaterials::Glow(beaconColor, 1.5f));
    clawL = GlowPart{.name = "ClawL", .size = {0.08f, 0.18f, 0.55f}}.AddTo(*wrist, gold).Object();
    clawR = GlowPart{.name = "ClawR", .size = {0.08f, 0.18f, 0.55f}}.AddTo(*wrist, gold).Object();
    SetPose(RestTarget(), ClawAtRest);
}

Vec3 RobotArm::RestTarget() const { return socket->Pose().PointToWorld({1.2f, 1.1f, 0}); }

void RobotArm::Light(Color color, float intensity)
{
    beacon->overrides.Set("_Color", color);
    beacon->overrides.Set("_Intensity", intensity);
}

void RobotArm::Ease(Vec3 worldTarget, float clawOpen, float rate)
{
    const float share = Clamp01(rate * Time::Delta());
    SetPose(glm::mix(target, worldTarget, share), glm::mix(claw, clawOpen, share));
}

void RobotArm::SetPose(Vec3 worldTarget, float clawOpen)
{
    constexpr float Shortest = 0.45f, Longest = 3.59f, TooNear = 0.05f, Upright = 0.92f;
    target = worldTarget;
    claw = clawOpen;
    const Vec3 way = worldTarget - Shoulder(), up = socket->Pose().Up();
    const float distance = glm::length(way);
    const Vec3 aim = distance < TooNear ? up : way / distance;
    const float reach = distance < TooNear ? Shortest : std::clamp(distance, Shortest, Longest);
    const Quat look = LookRotation(aim, std::abs(glm::dot(aim, up)) > Upright ? socket->Pose().Forward() : up);
    shoulder->Pose().SetRotation(look * AngleAxis(-Corner(reach, UpperArmLen, ForearmLen), Right));
    elbow->Pose().SetLocalRotation(AngleAxis(180 - Corner(UpperArmLen, ForearmLen, reach), Right));
    wrist->Pose().SetRotation(look);
    clawL->Pose().SetLocalPose({-0.1f - 0.2f * claw, 0, 0.25f}, AngleAxis(-16 * claw, Up));
    clawR->Pose().SetLocalPose({0.1f + 0.2f * claw, 0, 0.25f}, AngleAxis(16 * claw, Up));
}

} // namespace Korvane::Gameplay
