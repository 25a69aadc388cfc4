#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// Watches the fusion vault's spire: once its clamps are cut, the part that holds the core falls.
class FusionCoreSever : public Component {
public:
    enum class State { Attached, Falling, Detonated };

    State CurrentState = State::Attached;

    static FusionCoreSever* Current() { return nullptr; } ///< of the level, or none
    int ClampsTotal() const { return 0; }
    int ClampsIntact() const { return 0; }
};

} // namespace Korvane::Gameplay
