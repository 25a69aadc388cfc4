#include "game/fx/BeamVisual.h"

#include "engine/core/SceneObject.h"
#include "engine/render/LineRenderer.h"
#include "game/fx/KorvaneMaterials.h"

namespace Korvane::FX {

BeamVisual& BeamVisual::Create(SceneObject& parent, std::string name, Color glowColor, float glowIntensity, float glowWidth,
                               Color coreColor, float coreIntensity, float coreWidth)
{
    return Create(parent, std::move(name), KorvaneMaterials::Beam(glowColor, glowIntensity, 1.6f, 0.2f), glowWidth,
                  KorvaneMaterials::Beam(coreColor, coreIntensity, 3, 0.1f), coreWidth);
}

BeamVisual& BeamVisual::Create(SceneObject& parent, std::string name, std::shared_ptr<Material> glowMaterial, float glowWidth,
                               std::shared_ptr<Material> coreMaterial, float coreWidth)
{
    auto& beam = SceneObject::Create(std::move(name), parent).Add<BeamVisual>();
    beam.glow = MakeLine(beam.Object(), "Glow", std::move(glowMaterial), glowWidth);
    beam.core = MakeLine(beam.Object(), "Core", std::move(coreMaterial), coreWidth);
    return beam;
}

LineRenderer& BeamVisual::MakeLine(SceneObject& parent, std::string name, std::shared_ptr<Material> material, float width)
{
    auto& line = SceneObject::Create(std::move(name), parent).Add<LineRenderer>();
    line.material = std::move(material);
    line.points.resize(2, Vec3{0});
    line.width = width;
    line.roundCaps = true;
    line.SetEnabled(false);
    return line;
}

BeamVisual& BeamVisual::AsOwnFire()
{
    for (const auto& line : {glow, core})
        KorvaneMaterials::OwnFire(line->material);
    return *this;
}

BeamVisual& BeamVisual::FadeTail()
{
    for (const auto& line : {glow, core})
        line->startColor.a = 0;
    return *this;
}

void BeamVisual::Set(Vec3 from, Vec3 to)
{
    for (const auto& line : {glow, core}) {
        line->points[0] = from;
        line->points[1] = to;
    }
}

void BeamVisual::SetWidthScale(float scale, float glowWidth, float coreWidth)
{
    glow->width = scale * glowWidth;
    core->width = scale * coreWidth;
}

void BeamVisual::SetStyle(Color glowColor, float glowIntensity, float glowWidth, Color coreColor, float coreIntensity,
                          float coreWidth)
{
    SetWidthScale(1, glowWidth, coreWidth);
    glow->overrides.Set("_Color", glowColor);
    glow->overrides.Set("_Intensity", glowIntensity);
    core->overrides.Set("_Color", coreColor);
    core->overrides.Set("_Intensity", coreIntensity);
}

void BeamVisual::Show(bool on)
{
    for (const auto& line : {glow, core})
        line->SetEnabled(on);
}

} // namespace Korvane::FX
