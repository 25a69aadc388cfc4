#include "engine/core/Clock.h"

#include <algorithm>
#include <chrono>

namespace Engine {

Clock& Clock::The()
{
    static Clock clock;
    return clock;
}

void Clock::Advance(float realSeconds)
{
    ++frame;
    unscaledDelta = std::min(realSeconds, Time::LongestFrame);
    unscaled += unscaledDelta;
    delta = rests ? 0 : std::min(unscaledDelta * scale, Time::LongestFrame);
    now += delta;
}

bool Clock::BeginStep()
{
    if (stepNow + Time::FixedStep > now + 1e-9)
        return false;
    stepNow += Time::FixedStep;
    inStep = true;
    return true;
}

float Clock::StepShare() const { return std::clamp(static_cast<float>((now - stepNow) / Time::FixedStep), 0.0f, 1.0f); }

namespace Time {

float Now()
{
    const Clock& clock = Clock::The();
    return static_cast<float>(clock.inStep ? clock.stepNow : clock.now);
}
float Delta() { return Clock::The().inStep ? FixedStep : Clock::The().delta; }
float Unscaled() { return static_cast<float>(Clock::The().unscaled); }
float UnscaledDelta() { return Clock::The().unscaledDelta; }
double Real()
{
    static const auto began = std::chrono::steady_clock::now();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
}
float SinceSceneLoad()
{
    const Clock& clock = Clock::The();
    return static_cast<float>((clock.inStep ? clock.stepNow : clock.now) - clock.sceneBegan);
}
int64_t Frame() { return Clock::The().frame; }
bool InFixedStep() { return Clock::The().inStep; }
float StepShare() { return Clock::The().StepShare(); }
float Scale() { return Clock::The().scale; }
void SetScale(float scale) { Clock::The().scale = std::max(scale, 0.0f); }

} // namespace Time
} // namespace Engine
