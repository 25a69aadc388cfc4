#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/facility/FacilityBox.h"

namespace Korvane::Facility {

/// Coloured vapour that thickens with the distance, so that a giant hall looks as large as it is. One hall has it at a time.
class HallAtmosphere : public Component {
public:
    static constexpr float Near = 26, Far = 84; ///< metres from the eye where it begins and where it is thickest
    static constexpr float Most = 0.3f;         ///< share of the picture that it then covers

    static HallAtmosphere& Create(SceneObject& root, const FacilityBox& hall);
    static float Amount(float metres) { return Most * Smooth((metres - Near) / (Far - Near)); }
    static void ResetStatics();

protected:
    void Enabled() override { Apply(); }
    void Disabled() override { ResetStatics(); }

private:
    void Apply() const;

    Bounds box;
    Color color{0};
};

} // namespace Korvane::Facility
