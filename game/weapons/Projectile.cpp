#include "game/weapons/Projectile.h"

#include "game/common/KorvaneLayers.h"
#include "game/enemies/VoxelDroneAI.h"

namespace Korvane::Weapons {

void Projectile::Launch(Vec3 position, Vec3 itsVelocity, float seconds)
{
    cosmetic = false;
    shooter = nullptr;
    spawnPos = position;
    velocity = itsVelocity;
    life = seconds;
    active = true;
    Pose().SetPosition(position);
    Object().SetActive(true);
}

void Projectile::MakeCosmetic(SceneObject* from)
{
    cosmetic = true;
    shooter = from;
}

void Projectile::Cancel()
{
    active = false;
    Object().SetActive(false);
}

Hit Projectile::Advance(float seconds)
{
    QueryFilter filter = mask;
    if (cosmetic) {
        filter.mask |= KorvaneLayers::PlayerBit;
        filter.ignore = shooter.Get();
    }
    const Vec3 from = Pose().Position(), way = velocity * seconds;
    Hit hit = Physics::Ray(from, way, glm::length(way), filter);
    const Vec3 to = hit ? hit.point : from + way;
    Gameplay::VoxelDroneAI::NoticeShot(from, to, spawnPos);
    Pose().SetPosition(to);
    return hit;
}

} // namespace Korvane::Weapons
