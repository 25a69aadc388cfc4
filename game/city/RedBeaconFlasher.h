#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Monuments {

/// A red lamp that warns of a mast: half of the time it is dark.
class RedBeaconFlasher : public Component {
public:
    static constexpr float Period = 1.45f, OnFraction = 0.5f; ///< all beacons of the city keep this time

    float phase = 0; ///< seconds

    /// Whether a beacon that runs so many seconds ahead is lit.
    static bool IsLit(float time, float ahead)
    {
        const float turns = (time + ahead) / Period;
        return turns - std::floor(turns) < OnFraction;
    }

protected:
    void Update() override;

private:
    int lastOn = -1; ///< not set yet
};

} // namespace Korvane::Monuments
