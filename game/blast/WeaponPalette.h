#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// The colours of the pilot's own fire. Everything that shoots, hits or explodes draws from here.
namespace Korvane::Weapons::WeaponPalette {

inline constexpr Color Aura{0.12f, 0.5f, 1, 1};  ///< glow around bolts and the cutting beam
inline constexpr Color Core{0.82f, 0.93f, 1, 1}; ///< their hot middle
inline constexpr Color Light{0.42f, 0.7f, 1, 1}; ///< what they cast on walls
inline constexpr Color Spark{0.6f, 0.85f, 1, 1};
inline constexpr Color Molten{1, 0.55f, 0.2f, 1}; ///< what they leave of walls

} // namespace Korvane::Weapons::WeaponPalette
