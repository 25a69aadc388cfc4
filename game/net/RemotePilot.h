#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Net {

/// Another pilot's craft in a match.
class RemotePilot : public Component {
public:
    bool Dead = false;
    int Side = 0;
};

} // namespace Korvane::Net
