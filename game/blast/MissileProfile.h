#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/pilot/Loot.h"

namespace Korvane::Weapons {

/// How one kind of missile flies, looks and explodes.
struct MissileProfile {
    MissileType kind = MissileType::Concussion;
    float turnRate = 0; ///< degrees a second; 0: flies straight
    float launchSpeed = 35, maxSpeed = 70, acceleration = 90;
    float life = 4; ///< seconds of fuel; then it explodes
    float craterRadius = 2.2f;
    float hardnessCap = 1.2f; ///< no wall counts as harder than this
    int debris = 90;
    float impulse = 16, impulseRadius = 8; ///< push on loose bodies: metres a second, metres
    float smokeSpacing = 0.35f;
    Color smokeColor{0.32f, 0.31f, 0.3f, 0.75f};
    Color exhaustColor{1, 0.62f, 0.25f, 1};
};

} // namespace Korvane::Weapons
