#pragma once
#include "game/building/LevelAir.h"

namespace Engine {
class Light;
} // namespace Engine
namespace Korvane::FX {
class GodRayVolume;
}
namespace Korvane::Gameplay {
class ReactorCore;
}

namespace Korvane::Monuments {

/// The air of a fusion vault. Its light sinks and reddens once the core has died.
class FusionVaultAtmosphere : public Building::LevelAir {
public:
    struct Ambient {
        Color above{0.1f, 0.14f, 0.24f, 1}, beside{0.07f, 0.1f, 0.17f, 1}, below{0.04f, 0.056f, 0.1f, 1};
    };
    Ambient ambient;

    void Init(Gameplay::ReactorCore* core, Light* keyLight, std::vector<Ref<Light>> ventSpots,
              std::vector<Ref<FX::GodRayVolume>> shafts);
    void Apply();

protected:
    void Enabled() override { Apply(); }
    void Disabled() override;
    void Update() override;

private:
    void Darken();
    void HideFarRays();

    Ref<Light> key;
    std::vector<Ref<Light>> vents;
    std::vector<Ref<FX::GodRayVolume>> rays;
    bool coreIsGone = false;
    float darkness = 0; ///< 0..1: how far the light has sunk since
    float thinning = 0; ///< 0..1: far rays are left out while the spire falls
};

} // namespace Korvane::Monuments
