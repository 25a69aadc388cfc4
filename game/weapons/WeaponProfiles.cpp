#include "game/weapons/WeaponProfiles.h"

namespace Korvane::Weapons {

BoltProfile FirstPlasma()
{
    BoltProfile bolt;
    bolt.speed = 90;
    bolt.craterRadius = 1.1f;
    bolt.debris = 55;
    bolt.heavy = true;
    bolt.streakLength = 1.4f;
    bolt.glowWidth = 0.32f;
    bolt.glowIntensity = 6;
    bolt.coreWidth = 0.1f;
    bolt.lightIntensity = 5;
    bolt.lightRange = 7;
    return bolt;
}

BoltProfile PlasmaOfLevel(int level, const BoltProfile& first)
{
    struct Level {
        float shotsPerSecond, speed, craterRadius;
    };
    static constexpr Level Levels[] = {{6, 90, 1.1f}, {7, 105, 1.2f}, {8, 120, 1.3f}, {9, 135, 1.4f}};

    BoltProfile bolt = first;
    const int more = level - 1;
    const Level& row = Levels[more];
    bolt.fireInterval = 1 / row.shotsPerSecond;
    if (more == 0)
        return bolt;
    bolt.speed = row.speed;
    bolt.craterRadius = row.craterRadius;
    bolt.coreIntensity = first.coreIntensity * (1 + 0.15f * more);
    bolt.streakLength = first.streakLength * (1 + 0.3f * more);
    if (level == 3) {
        bolt.twin = true;
        bolt.glowColor = {0.25f, 0.75f, 1, 1};
    }
    if (level == 4) {
        bolt.glowColor = {0.45f, 0.82f, 1, 1};
        bolt.coreWidth = first.coreWidth * 1.7f;
        bolt.glowWidth = first.glowWidth * 1.2f;
        bolt.ribbon = 5.5f;
    }
    return bolt;
}

MissileProfile MissileOfType(MissileType type, const MissileProfile& concussion)
{
    MissileProfile made = concussion;
    made.kind = type;
    switch (type) {
    case MissileType::Concussion: break;
    case MissileType::Homing:
        made.turnRate = 140;
        made.maxSpeed = 55;
        made.life = 5;
        break;
    case MissileType::Cluster: made.craterRadius = 1.8f; break;
    case MissileType::Guided:
        made.launchSpeed = 24;
        made.maxSpeed = 30;
        made.turnRate = 260;
        made.life = 8;
        break;
    case MissileType::Mega:
        made.launchSpeed = 26;
        made.maxSpeed = 48;
        made.life = 6;
        made.craterRadius = 4.6f;
        made.debris = 160;
        made.impulse = 20;
        made.impulseRadius = 14;
        made.smokeSpacing = 0.25f;
        break;
    }
    return made;
}

MissileProfile SeekerMissile(const MissileProfile& concussion)
{
    MissileProfile made = concussion;
    made.kind = MissileType::Homing;
    made.launchSpeed = 16;
    made.maxSpeed = 38;
    made.acceleration = 45;
    made.turnRate = 260;
    made.life = 2.2f;
    made.craterRadius = 0.8f;
    made.debris = 18;
    made.impulse = 6;
    made.impulseRadius = 3;
    made.smokeSpacing = 0.8f;
    return made;
}

} // namespace Korvane::Weapons
