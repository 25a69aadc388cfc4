#pragma once
#include "engine/core/Time.h"

namespace Engine {

/// What the frame loop writes and `Time` reads.
struct Clock {
    double now = 0, unscaled = 0, sceneBegan = 0;
    float delta = 0, unscaledDelta = 0, scale = 1;
    double stepNow = 0; ///< game time of the last fixed step
    int64_t frame = 0;
    bool inStep = false;
    bool rests = false; ///< game time stands still, whatever its scale

    static Clock& The();
    /// Moves on by one frame of that many real seconds.
    void Advance(float realSeconds);
    /// Whether another fixed step is due; enters it.
    bool BeginStep();
    void EndStep() { inStep = false; }
    /// How far the frame lies past the last step, 0..1 of a step.
    float StepShare() const;
};

} // namespace Engine
