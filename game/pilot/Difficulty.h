#pragma once
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

enum class DifficultyMode { Easy, Medium, Hard };

/// The chosen difficulty: enemies' bolts fly faster.
namespace Difficulty {

inline constexpr float PlayerBoltSpeed = 90; ///< metres a second, of the pilot's own
inline constexpr float EnemyBoltPace = 1.1016f;

DifficultyMode Current(); ///< stored
void SetCurrent(DifficultyMode mode);

float EnemyBoltSpeed(float baseSpeed, DifficultyMode mode);
inline float EnemyBoltSpeed(float baseSpeed) { return EnemyBoltSpeed(baseSpeed, Current()); }

} // namespace Difficulty
} // namespace Korvane::Gameplay
