#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// High voltage that leaps from a severed conduit.
class ElectricalArcHazard : public Component {
public:
    static void Spawn(Vec3 worldPos);
    /// A hit cut a conduit: one arc where both ends lie in one place, else one at each.
    static void Discharge(Vec3 endA, Vec3 endB, Vec3 craterCenter);
    static void SpawnSeveredCableEndpoints(Vec3 endA, Vec3 endB, Vec3 craterCenter);
};

} // namespace Korvane::Gameplay
