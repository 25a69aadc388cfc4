#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// High voltage that leaps from a severed conduit.
class ElectricalArcHazard : public Component {
public:
    /// Cable ends closer than this share one discharge.
    static constexpr float OneGap = 1.6f;

    static void Spawn(Vec3 worldPos);
    static void SpawnSeveredCableEndpoints(Vec3 endA, Vec3 endB, Vec3 craterCenter);
};

} // namespace Korvane::Gameplay
