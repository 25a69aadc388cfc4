#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class ParticleSystem;
}
namespace Korvane::FX {
class GodRayVolume;
}
namespace Korvane::Gameplay {
class ReactorCore;
}

namespace Korvane::Facility {

/// Keeps a cathedral dark but for its shafts of light: what shines from nowhere fades in it. Once its core is gone, the shafts
/// die down to a red glow.
class CathedralAtmosphere : public Component {
public:
    struct Air {
        std::vector<Ref<FX::GodRayVolume>> shafts;
        std::vector<Ref<ParticleSystem>> dust;
    };

    /// `core` may be none.
    void Init(const Bounds& hall, Gameplay::ReactorCore* core, Air air);
    float Want(Vec3 eye) const; ///< how dark it shall be, 0..1

protected:
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    struct Ambient {
        Color sky, horizon, ground;
    };
    static void Apply(const Ambient& ambient);
    void Darken(float share) const;
    void CoreDestroyed();
    bool IsCoreGone() const { return target < 1; }

    Bounds bounds;
    Air air;
    Ambient base;
    float darkness = 0;
    float level = 1, target = 1; ///< of the shafts
};

} // namespace Korvane::Facility
