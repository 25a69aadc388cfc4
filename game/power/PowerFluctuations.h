#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Facility {

/// Makes the lamps of a facility on backup power falter. Stands on the level root and runs by itself. So far
/// they burn steadily.
class PowerFluctuations : public Component {
public:
    /// A blast of that power (0..1) shakes the supply around it.
    static void Shock(Vec3 /*at*/, float /*power*/) {}
};

} // namespace Korvane::Facility
