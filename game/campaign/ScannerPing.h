#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The craft's scanner.
class ScannerPing : public Component {
public:
    float LastPingTime = -100;
    float WaveRadius = -1; ///< below 0: no wave runs

    void ResetState() { LastPingTime = -100, WaveRadius = -1; }
};

} // namespace Korvane::Gameplay
