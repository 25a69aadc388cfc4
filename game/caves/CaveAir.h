#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class Light;
}

namespace Korvane::FX {
class GodRayVolume;
}

namespace Korvane::Sandbox {

/// Haze shines in the colour of the cavern around the viewer, and blends into the next one's on the way there. The haze and the
/// shaft of light below a cavern's lamp follow that lamp: during an alarm they pulse red.
class CaveAir : public Component {
public:
    /// `shaft` may be none.
    void Add(const Light& lamp, FX::GodRayVolume* shaft);

protected:
    void Started() override;
    void Update() override;

private:
    struct Cavern {
        Ref<const Light> lamp;
        Ref<FX::GodRayVolume> shaft;
        float strength; ///< of the lamp when all is well
    };
    std::vector<Cavern> caverns;
};

} // namespace Korvane::Sandbox
