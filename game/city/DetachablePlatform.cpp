#include "game/city/DetachablePlatform.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "game/audio/KorvaneAudio.h"
#include "game/campaign/FloatingCityMission.h"
#include "game/campaign/FloatingCityVirusNode.h"
#include "game/fx/FxSystem.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/FragmentKillZone.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Monuments {

using Voxels::VoxelWorld;

void DetachablePlatform::Init(VoxelWorld& itsNeck, SceneObject& itsPlatform, Vec3 itsHinge, Vec3 away)
{
    neck = itsNeck;
    platform = itsPlatform;
    hinge = itsHinge;
    if (glm::dot(away, away) > 1e-4f)
        outward = glm::normalize(away);
    const Vec3 across = glm::cross(Up, outward);
    if (glm::dot(across, across) > 1e-4f)
        axis = glm::normalize(across);
    initialNeckSolid = std::max(itsNeck.SolidCount, 1);
}

bool DetachablePlatform::HoldsNoMore() const
{
    const int least = static_cast<int>(SeverFraction * static_cast<float>(initialNeckSolid));
    return !neck || neck->SolidCount <= least; // a blast may take all of it at once
}

/// After a death the city stands anew, with its old scars: what fell before is gone, and nobody sees it fall again.
void DetachablePlatform::Started()
{
    if (!severed && platform && HoldsNoMore()) {
        severed = falling = true;
        PurgeNodes();
        Leave();
    }
}

void DetachablePlatform::Update()
{
    if (!severed && HoldsNoMore())
        Sever();
    if (!severed || !platform)
        return;
    if (!falling)
        Sag(Time::Delta());
    else if (platform->Pose().Position().y < Voxels::FragmentKillZone::ActiveKillY)
        Leave();
}

void DetachablePlatform::Sever()
{
    if (std::exchange(severed, true))
        return;
    KorvaneAudio::PlayAt(SoundId::Collapse, hinge);
    FX::FxSystem::Flash(hinge, {.color = {1, 0.65f, 0.2f, 1}, .intensity = 45, .range = 20, .seconds = 0.35f});
    if (auto* run = Gameplay::CampaignRunState::Instance())
        run->Notify("PLATFORM SEVERED · BREAKING FREE INTO ABYSS", {1, 0.72f, 0.25f, 1});
    PurgeNodes();
}

void DetachablePlatform::PurgeNodes()
{
    for (auto* node : Object().AllInChildren<Gameplay::FloatingCityVirusNode>(true))
        if (!node->Purged())
            node->CompletePurge();
}

/// It shudders, and droops about its hinge.
void DetachablePlatform::Sag(float seconds)
{
    sagging += seconds;
    const float share = Clamp01(sagging / SagSeconds);
    const float speed = 12 * (9 * share + 0.6f * std::sin(38 * sagging) * (1 - share)); // degrees a second
    const Quat turn = AngleAxis(speed * seconds, axis);
    Transform& pose = platform->Pose();
    pose.SetPose(hinge + turn * (pose.Position() - hinge), turn * pose.Rotation());
    if (sagging >= SagSeconds)
        ReleaseFall();
}

void DetachablePlatform::ReleaseFall()
{
    falling = true;
    const auto* city = Object().GetInParents<Gameplay::FloatingCityMission>();
    platform->SetParent(city ? &city->Object() : VoxelWorld::FragmentParent.Get());
    platform->Pose().Translate(0.6f * outward);
    auto& body = platform->Add<LooseBody>();
    body.mass = 80;
    body.damping = 0.04f;
    body.spinDamping = 0.12f;
    body.SetVelocity(2.5f * outward + Vec3{0, -1.5f, 0});
    body.SetSpin(0.28f * axis);
    KorvaneAudio::PlayAt(SoundId::CollapseThump, platform->Pose().Position());
}

void DetachablePlatform::Leave()
{
    platform->SetActive(false);
    for (VoxelWorld* world : platform->AllInChildren<VoxelWorld>(true))
        world->ReleaseNative();
    platform->Destroy();
    Object().Destroy();
}

} // namespace Korvane::Monuments
