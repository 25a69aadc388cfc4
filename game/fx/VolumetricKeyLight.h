#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <memory>

namespace Engine {
class Material;
class SpotLight;
} // namespace Engine

namespace Korvane::FX {

/// Makes the cone of one spot light show in the level's dusty air. Stands on the light's object; the last one that was
/// switched on is drawn.
class VolumetricKeyLight : public Component {
public:
    static VolumetricKeyLight* Active();
    /// The one that the light has, or a new one; none for no light.
    static VolumetricKeyLight* Attach(SpotLight* spot);

    float intensity = 1.6f;
    float density = 0.014f, extinction = 0.6f; ///< of the air: light that it shows, and swallows, each metre
    float anisotropy = 0.45f;                  ///< above 0: brighter for a viewer who looks toward the light
    float falloffDistance = 260;               ///< metres
    float heightGradient = 0.0015f;            ///< how much denser the air is a metre further down
    float dustAmount = 0.35f, dustScale = 0.09f, dustSpeed = 1.2f;
    int steps = 56;          ///< of a ray, shared by neighbouring pixels; 8 to 96
    float maxDistance = 320; ///< metres that are looked through
    int debugView = 0;       ///< 1: how many steps each pixel takes

    Color Tint() const { return tint; }
    void SetTint(Color to) { tint = to; }
    /// The light's intensity when it was first asked for: what dims the lamp later dims its cone as much.
    float BaseIntensity();
    /// Light that the air scatters. A reference of 0 leaves the lamp's own intensity out.
    Color Radiance(float baseIntensityRef) const;

protected:
    void Enabled() override;
    void Disabled() override;
    void BeforeRender() override;

private:
    void Describe(Material& look);

    Ref<SpotLight> light;
    std::shared_ptr<Material> material;
    Color tint{1};
    float baseIntensity = -1;
};

} // namespace Korvane::FX
