#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <memory>
#include <span>

namespace Engine {
class Material;
class MeshRenderer;
} // namespace Engine

namespace Korvane::FX {

/// A shaft of light: an open tube that runs from an opening in a ceiling and widens on its way.
class GodRayVolume : public Component {
public:
    struct Shaft {
        Vec3 direction = Down;
        float length = 1;
        float spread = 0; ///< how much wider the far end is, as a share
        Color color{1};
        float intensity = 1;
        float streaks = 0; ///< how many lie side by side in it
    };

    /// `openingSize` is its width along x and z.
    static GodRayVolume& Create(SceneObject& parent, Vec3 openingCenter, Vec2 openingSize, const Shaft& shaft);
    static GodRayVolume& CreateCircular(SceneObject& parent, Vec3 openingCenter, float radius, int sides, const Shaft& shaft);

    void SetLevel(float level, Color tint);
    void SetCollapseFade(float fade); ///< 0..1
    void SetGlow(float glow);         ///< how much brighter it is right below the opening
    /// Metres from the box around the shaft; 0 inside it.
    float ClosestDistanceTo(Vec3 worldPos) const;

private:
    /// The rim of its opening lies about `openingCenter`.
    static GodRayVolume& Make(SceneObject& parent, std::string name, Vec3 openingCenter, std::span<const Vec3> rim,
                              const Shaft& shaft);
    void ApplyVisualState();

    Ref<MeshRenderer> renderer;
    std::shared_ptr<Material> material;
    Color baseColor{1}, currentTint{1};
    float baseIntensity = 0, currentLevel = 1, collapseFade = 1;
};

} // namespace Korvane::FX
