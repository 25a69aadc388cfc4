#pragma once
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The weapons aboard, as hull and run need them.
class IArmament {
public:
    virtual ~IArmament() = default;
    virtual void Arm(bool on) = 0; ///< off with the pilot's life
    virtual int MissileCount() const = 0;
    virtual int ModeNumber() const = 0;
    virtual void SetMissilesAndMode(int count, int modeNumber) = 0;
};

} // namespace Korvane::Gameplay
