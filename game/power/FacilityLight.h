#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Facility {

/// A lamp of a facility, on the object of its light.
class FacilityLight : public Component {
public:
    static inline std::vector<Ref<FacilityLight>> All; ///< the enabled ones; entries may have gone

protected:
    void Enabled() override { All.push_back(this); }
    void Disabled() override { std::erase(All, this); }
};

} // namespace Korvane::Facility
