#pragma once
#include "game/common/Korvane.h"

#include <limits>

namespace Korvane::Voxels {

/// The weapon behind a carve. A boss loses only so much of its core to each shot.
enum class ShotKind { None, Plasma, Missile, Rail, Mega };

/// What a carve may do. It is handed down with the carve, so that whatever others do on hearing of it, a drone's death
/// and its explosion for one, begins with rules of its own.
struct CarveRules {
    ShotKind shot = ShotKind::None;
    float shotPower = 1;
    int shotId = 0;                                             ///< carves of one shot share what it may take from a boss
    float hardnessCap = std::numeric_limits<float>::infinity(); ///< no material counts as harder
    bool cold = false;              ///< an old scar is cut again: nothing glows, nothing sparks, and nothing falls
    bool deferConnectivity = false; ///< what hangs in the air falls in one of the next frames
    bool skipFragments = false, skipVolatileProps = false, spareEnemies = false;
};

} // namespace Korvane::Voxels
