#pragma once
#include "engine/core/Math.h"

// Requests to `FxSystem`. Colours may exceed 1.
namespace Korvane::FX {

/// Sparks that fly off.
struct Spray {
    static constexpr float AllRound = 2.5f; ///< a spread that leaves no side out

    int count = 1;
    Color color{1};
    Vec2 speed{1};      ///< from, to
    float spread = 1;   ///< near 0 they make a narrow jet, above 1 some fly back
    float size = 1;     ///< times the usual
    float life = 1;     ///< times the usual
    float white = 0.5f; ///< 0..1: up to how much of each one's colour turns white
};

/// Sparks from all around that reach the centre as they die.
struct Gathering {
    int count = 1;
    Color color{1};
    float radius = 1, seconds = 1;
    float size = 1; ///< times the usual
};

/// One cloud of smoke.
struct Puff {
    float size = 1, seconds = 1;
    Color color{1};
};

/// Light that flares up and dies down.
struct Gleam {
    Color color{1};
    float intensity = 1, range = 1, seconds = 1;
};

} // namespace Korvane::FX
