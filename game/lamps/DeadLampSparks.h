#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class PointLight;
}

namespace Korvane::Facility {

/// The stub that a dead lamp, a cut cable or a wrecked door leaves behind: it glows faintly and spits sparks now and then.
class DeadLampSparks : public Component {
public:
    static constexpr int Most = 24;     ///< a further one takes the place of the oldest
    static constexpr float Spacing = 5; ///< metres

    inline static std::vector<Ref<DeadLampSparks>> All; ///< oldest first; entries may have gone

    /// None so close to another one.
    static DeadLampSparks* Spawn(SceneObject* parent, Vec3 at, Vec3 outward);

protected:
    void Update() override;
    void Destroyed() override { std::erase(All, this); }

private:
    Ref<PointLight> glow;
    Vec3 outward{0};
    float nextSpit = 0, flare = 0;
};

} // namespace Korvane::Facility
