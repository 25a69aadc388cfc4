#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/pilot/HitMark.h"

#include <span>
#include <vector>

/// The craft as the cockpit draws it: line drawings from the front and from above, with a ring of dashes that tells how much
/// is left, and the marks of its hits.
namespace Korvane::Gameplay::ShipSchematic {

inline constexpr int Dashes = 20, RedDashes = 4, YellowDashes = 6;
inline constexpr float ShieldMarkSeconds = 8;
inline constexpr Color Yellow{1, 0.92f, 0.08f, 1};

enum class View { Front, Side }; ///< along the craft's forward axis; from above

using Polyline = std::vector<Vec2>;
/// x to the right, y downwards, about the middle of the craft.
std::span<const Polyline> Outline(View view);

// `left` is the share that is left of hull or shield.
int Lit(float left); ///< dashes
inline bool InRed(float left) { return Lit(left) <= RedDashes; }
inline bool InYellow(float left) { return Lit(left) <= RedDashes + YellowDashes; }
Color Ink(float left, Color healthy);         ///< of its numbers and lines
Color Zone(int dash, float left);             ///< of one dash
Color Alarm(Color c, float left, float time); ///< blinks in the red zone

/// Where a hit sits on a view; `far` when it came from the side that one doesn't see.
Vec2 Place(const HitMark& mark, View view, bool& far);
/// Where on the ring a hit came in, in radians from +x towards +y. False when it came along the line of sight.
bool RingAngle(const HitMark& mark, View view, float& angle);

} // namespace Korvane::Gameplay::ShipSchematic
