#pragma once
#include "game/controls/PadState.h"

#include <optional>
#include <string_view>

/// The pad as the whole game reads it. The touch controls count as a second one, and both are merged.
namespace Korvane::Controls::Pad {

inline constexpr float TriggerRest = 0.1f; ///< a left trigger pulled less than this is at rest
inline constexpr float Push = 0.5f;        ///< trigger or stick travel that shows the pad to be in use

/// The screen is held in both hands and flown with fingers. Phones and tablets are, and tests that want to see it.
inline bool OnPhone = false;

inline std::optional<PadState> Override; ///< replaces pad and touch altogether
inline std::optional<PadState> Touch;    ///< written each frame by the touch controls while they show
inline Vec2 TouchLookDegrees{0};         ///< dragged by fingers in this frame; the code that steers by it resets it to zero

/// This frame's state, without swallowed buttons.
PadState State();
enum class Hands { Keys, Pad, Fingers };
Hands Using();   ///< what the latest input came from
bool UsingPad(); ///< or the touch controls, not keyboard and mouse
/// Ignores buttons until they are released, so that the press that closes a menu does nothing else.
void Swallow(PadButton buttons);
/// Picks the text that fits the controls in use.
std::string_view Hint(std::string_view keys, std::string_view pad, std::string_view fingers);

void Reset(); ///< before the first scene

} // namespace Korvane::Controls::Pad
