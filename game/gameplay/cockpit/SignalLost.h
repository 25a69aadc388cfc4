#pragma once
#include "engine/core/Component.h"
#include "game/Korvane.h"

namespace Korvane::Gameplay {

/// The picture that breaks up after the pilot's craft is gone.
class SignalLost : public Component {
public:
    static SignalLost* Current(); ///< the running one, or none
    float Age() const;            ///< seconds since it began

protected:
    void Created() override;

private:
    float began = 0;
};

} // namespace Korvane::Gameplay
