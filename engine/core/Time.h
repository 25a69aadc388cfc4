#pragma once
#include <cstdint>

/// The engine's clocks. Inside a fixed step, `Now` and `Delta` are the step's own.
namespace Engine::Time {

inline constexpr float FixedStep = 1.0f / 64;
/// The most that one frame adds to game time, so that a slow level build is not followed by a burst of fixed steps.
inline constexpr float LongestFrame = 0.1f;

float Now();      ///< game time: scaled, stands still in a pause
float Delta();    ///< of this frame or step; 0 in a pause
float Unscaled(); ///< time that goes on in a pause
float UnscaledDelta();
double Real();          ///< seconds since the program began, read from the system
float SinceSceneLoad(); ///< game time since the scene was loaded
int64_t Frame();        ///< number of the frame, from 0
bool InFixedStep();
float StepShare(); ///< how far this frame lies past the last fixed step, 0..1 of a step: there bodies are shown

float Scale();
void SetScale(float scale); ///< 0 pauses the game

} // namespace Engine::Time
