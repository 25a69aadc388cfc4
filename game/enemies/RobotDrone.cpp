#include "game/enemies/RobotDrone.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/MovingBody.h"
#include "game/blast/Blast.h"
#include "game/fx/FxSystem.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

constexpr Color Fire{0.72f, 0.18f, 1, 1};

} // namespace

void RobotDrone::Started()
{
    rb = Object().Get<MovingBody>();
    home = Pose().Position();
    homeRot = Pose().Rotation();
    phase = EffectRandom().Range(0.0f, 10.0f);
    if (auto* world = Object().Get<Voxels::VoxelWorld>())
        world->CoreDestroyed.Add(*this, [this](Voxels::VoxelWorld&, Vec3 corePos) { Burst(corePos); });
}

void RobotDrone::FixedUpdate()
{
    if (!rb || !rb->IsKinematic() || externallyDriven)
        return;
    const float t = Time::Now() * bobSpeed + phase;
    const Quat sway =
        Euler(0.4f * swayDegrees * std::sin(0.7f * t), swayDegrees * std::sin(0.5f * t), 0.5f * swayDegrees * std::cos(0.6f * t));
    Pose().SetPose(home + Up * (std::sin(t) * bobHeight), homeRot * sway);
}

void RobotDrone::Burst(Vec3 corePos)
{
    if (!externallyDriven) {
        FX::FxSystem::Explosion(corePos, 1, Fire);
        Weapons::Blast::Impulse(corePos, 7, 16);
    }
    SetEnabled(false);
}

} // namespace Korvane::Gameplay
