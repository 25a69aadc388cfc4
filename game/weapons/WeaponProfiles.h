#pragma once
#include "game/blast/MissileProfile.h"
#include "game/weapons/BoltProfile.h"

namespace Korvane::Weapons {

/// The plasma bolt that a pilot begins with.
BoltProfile FirstPlasma();
/// What it becomes with plasma level 1..4.
BoltProfile PlasmaOfLevel(int level, const BoltProfile& first);

MissileProfile MissileOfType(MissileType type, const MissileProfile& concussion);
/// The small ones that a cluster missile releases.
MissileProfile SeekerMissile(const MissileProfile& concussion);

} // namespace Korvane::Weapons
