#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <memory>
#include <string>

namespace Engine {
class LineRenderer;
class Material;
} // namespace Engine

namespace Korvane::FX {

/// A straight beam between two places: a thin bright core in a wide glow. Hidden until it is shown.
class BeamVisual : public Component {
public:
    /// Each beam with materials of its own.
    static BeamVisual& Create(SceneObject& parent, std::string name, Color glowColor, float glowIntensity, float glowWidth,
                              Color coreColor, float coreIntensity, float coreWidth);
    /// Beams that share theirs.
    static BeamVisual& Create(SceneObject& parent, std::string name, std::shared_ptr<Material> glowMaterial, float glowWidth,
                              std::shared_ptr<Material> coreMaterial, float coreWidth);

    BeamVisual& AsOwnFire(); ///< dimmed, since it starts beside the pilot's eye
    BeamVisual& FadeTail();  ///< dark where it begins: something that flies
    void Set(Vec3 from, Vec3 to);
    void SetWidthScale(float scale, float glowWidth, float coreWidth);
    /// Sets the look of this beam alone, even if it shares its materials.
    void SetStyle(Color glowColor, float glowIntensity, float glowWidth, Color coreColor, float coreIntensity, float coreWidth);
    void Show(bool on);

private:
    static LineRenderer& MakeLine(SceneObject& parent, std::string name, std::shared_ptr<Material> material, float width);

    Ref<LineRenderer> glow, core;
};

} // namespace Korvane::FX
