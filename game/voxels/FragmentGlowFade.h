#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {

/// Makes a piece look torn out of hot material: its own light fades, its heat holds for a while and cools.
class FragmentGlowFade : public Component {
public:
    float fadeSeconds = 1.35f; ///< until its own light is gone
    float hotSeconds = 1.7f;   ///< until its heat is gone
    float peakHeat = 1;        ///< 0: it isn't hot
    float white = 0;           ///< 1: white-hot

    /// 1 for the first 40 % of `seconds`, then easing down to 0.
    static float HeatAt(float elapsed, float seconds);
    void Step(float seconds);
    void Apply(float scale, float heat);
    /// Ends the fade for good: full light, no heat, and no time limit for the piece.
    void CancelAndRestore();

protected:
    void LateUpdate() override;

private:
    float elapsed = 0;
    bool fadedOut = false;
    size_t lastChildCount = 0;
};

} // namespace Korvane::Voxels
