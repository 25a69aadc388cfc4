#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Engine {
class Light;
}

namespace Korvane::Facility {

/// Switches off the many small lights of props and doors that lie far from the eye, a quarter of them a frame.
class PropFillLightCuller : public Component {
public:
    static constexpr float FadeStartMeters = 45, CullMeters = 55;

    static void Register(Light& light);
    static void Unregister(Light& light);
    static void RefreshAllNow();
    static void ResetStatics();

protected:
    void LateUpdate() override;
};

} // namespace Korvane::Facility
