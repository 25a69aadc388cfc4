#include "game/voxels/FragmentGlowFade.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Renderer.h"
#include "game/voxels/FragmentKillZone.h"

namespace Korvane::Voxels {

float FragmentGlowFade::HeatAt(float elapsed, float seconds)
{
    const float hold = 0.4f * seconds;
    return hold == seconds ? 1 : 1 - Smooth((elapsed - hold) / (seconds - hold));
}

void FragmentGlowFade::LateUpdate() { Step(Time::Delta()); }

void FragmentGlowFade::Step(float seconds)
{
    if (fadedOut) {
        if (Object().Children().size() != lastChildCount) // new parts must not light up
            Apply(0, 0);
        return;
    }
    elapsed += seconds;
    const float scale = Clamp01(1 - elapsed / std::max(0.05f, fadeSeconds));
    Apply(scale * scale, peakHeat * HeatAt(elapsed, hotSeconds));
    fadedOut = elapsed >= std::max(fadeSeconds, hotSeconds);
}

void FragmentGlowFade::Apply(float scale, float heat)
{
    lastChildCount = Object().Children().size();
    for (Renderer* renderer : Object().AllInChildren<Renderer>(true)) {
        renderer->overrides.Set("_EmissionScale", scale);
        renderer->overrides.Set("_Heat", heat);
        renderer->overrides.Set("_HeatWhite", white);
    }
}

void FragmentGlowFade::CancelAndRestore()
{
    SetEnabled(false);
    if (auto* killZone = Object().Get<FragmentKillZone>())
        killZone->CancelCombatExpiry();
    Apply(1, 0);
    Destroy();
}

} // namespace Korvane::Voxels
