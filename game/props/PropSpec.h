#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Facility {

/// The machines and furniture of a facility's rooms.
enum class PropKind : int {
    EngineDrum,
    FuelTank,
    HvacBank,
    EnergyPedestal,
    HoloConsole,
    Press,
    Conveyor,
    Vat,
    Gantry,
    LabBench,
    SpecimenTank,
    CryoPod,
    StatusWall,
    Crates,
    Container
};

/// A planned prop: built when somebody first comes near.
struct PropSpec {
    PropKind kind = PropKind::HoloConsole;
    int variant = 0;
    Vec3 floorPos{0}; ///< on which it stands; of one on a wall or ceiling, where it is mounted
    Quat rot{1, 0, 0, 0};
    Bounds bounds; ///< what it claims
};

} // namespace Korvane::Facility
