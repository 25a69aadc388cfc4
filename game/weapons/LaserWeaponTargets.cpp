#include "game/weapons/LaserWeapon.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/Queries.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/weapons/MissileProjectile.h"

namespace Korvane::Weapons {

using Gameplay::VoxelDroneAI;

namespace {

bool Lives(const VoxelDroneAI& drone) { return drone.Current() != VoxelDroneAI::State::Dead; }

} // namespace

void LaserWeapon::UpdateLock()
{
    VoxelDroneAI* found = Arsenal().Missile == MissileType::Homing ? FindLock(Pose().Position(), Pose().Forward()) : nullptr;
    if (found && lockTarget != found)
        KorvaneAudio::Play2D(SoundId::LockTone);
    lockTarget = found;
}

VoxelDroneAI* LaserWeapon::FindLock(Vec3 origin, Vec3 aim)
{
    if (const Hit hit = Physics::Ray(origin, aim, LockRange, HitMask))
        if (auto* drone = hit.collider->Object().GetInParents<VoxelDroneAI>(); drone && Lives(*drone))
            return drone;
    return Nearest(origin, aim, LockCone, LockRange);
}

VoxelDroneAI* LaserWeapon::Nearest(Vec3 origin, Vec3 aim, float cone, float range)
{
    VoxelDroneAI* nearest = nullptr;
    for (const Ref<VoxelDroneAI>& drone : VoxelDroneAI::Active) {
        if (!drone)
            continue;
        const Vec3 way = drone->Center() - origin;
        const float distance = glm::length(way);
        if (distance < range && Angle(aim, way) <= cone && Blast::ClearLine(origin, *drone)) {
            nearest = drone.Get();
            range = distance;
        }
    }
    return nearest;
}

/// A cluster missile has burst: its seekers fan out from the surface and share the drones around among them.
void LaserWeapon::BurstCluster(Vec3 point, Vec3 normal)
{
    constexpr float Reach = 40;
    std::vector<Ref<VoxelDroneAI>> targets;
    for (const Ref<VoxelDroneAI>& drone : VoxelDroneAI::Active)
        if (drone && Lives(*drone) && glm::distance(drone->Center(), point) < Reach && Blast::ClearLine(point, *drone))
            targets.push_back(drone);
    std::ranges::stable_sort(targets, {}, [&](const Ref<VoxelDroneAI>& drone) { return glm::distance(drone->Center(), point); });

    for (int i = 0; i < ClusterSeekers; ++i) {
        Vec3 direction = Normalised(normal * 0.8f + EffectRandom().OnUnitSphere());
        if (const float out = glm::dot(direction, normal); out < 0.1f)
            direction -= normal * (2 * out);
        VoxelDroneAI* target = targets.empty() ? nullptr : targets[i % targets.size()].Get();
        LaunchOwn(SeekerKind, target, point, direction, Zero);
    }
}

} // namespace Korvane::Weapons
