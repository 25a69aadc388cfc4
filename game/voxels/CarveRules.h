#pragma once
#include "game/common/Korvane.h"

#include <limits>

namespace Korvane::Voxels {

/// The weapon behind a carve.
enum class ShotKind { None, Plasma, Missile, Rail, Mega };

/// One shot, however many holes it makes: together they take only so much from a boss's core.
class CarveShot {
public:
    CarveShot() = default; ///< none
    CarveShot(ShotKind itsKind, float itsPower) : kind(itsKind), power(itsPower), id(++last) {}

    ShotKind Kind() const { return kind; }
    float Power() const { return power; }
    int Id() const { return id; } ///< its copies share it

private:
    ShotKind kind = ShotKind::None;
    float power = 1;
    int id = 0;
    inline static int last = 0;
};

/// The limits of a carve. They travel with it from the trigger to the cell, and nothing else bounds it. A carve that a
/// listener sets off, such as a drone's death, has rules of its own.
struct CarveRules {
    CarveShot shot;                                             ///< the shot that it belongs to
    float hardnessCap = std::numeric_limits<float>::infinity(); ///< no material counts as harder
    bool coarseFloor = false;       ///< even the smallest hole takes coarse cells; without it, `CarveAll` passes them by
    bool structureOnly = false;     ///< `CarveAll` passes combat targets by,
    bool skipFragments = false;     ///< wreckage,
    bool skipVolatileProps = false; ///< and what blows up by itself
    bool spareEnemies = false;      ///< set for another pilot's shots: that pilot's machine tells what they take from enemies
    bool cold = false;              ///< an old scar is cut again: nothing glows, nothing sparks, and nothing falls
    bool deferConnectivity = false; ///< what hangs in the air falls in one of the next frames
};

} // namespace Korvane::Voxels
