#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class SweptBody;
}

namespace Korvane::Gameplay {

class PlayerVitals;

/// A craft that enemies hunt: the pilot's own, and in a match those of the others.
class PilotTarget : public Component {
public:
    static inline std::vector<Ref<PilotTarget>> All; ///< the enabled ones

    Ref<PlayerVitals> vitals; ///< none on another pilot's craft
    Ref<SweptBody> body;

    virtual bool Alive() const;
    virtual Vec3 Velocity() const;

    static PilotTarget* Nearest(Vec3 from); ///< among those alive, or none

protected:
    void Enabled() override { All.push_back(this); }
    void Disabled() override { std::erase(All, this); }
};

} // namespace Korvane::Gameplay
