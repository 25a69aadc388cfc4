#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// The picture that breaks up after the pilot's craft is gone.
class SignalLost : public Component {
public:
    /// From a point where everything blew up. One runs at a time.
    static SignalLost& Begin(Vec3 centre);
    static SignalLost* Current(); ///< the running one, or none
    float Age() const;            ///< real seconds since it began

private:
    float began = 0;
};

} // namespace Korvane::Gameplay
