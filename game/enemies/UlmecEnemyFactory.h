#pragma once

namespace Korvane::Gameplay {

/// Makes enemies and ties them to the run's record of kills.
namespace UlmecEnemyFactory {

/// First thing of every level build: the ordinals that tell one built enemy from the next start anew. None are given yet.
inline void ResetBuildTracking() {}

} // namespace UlmecEnemyFactory
} // namespace Korvane::Gameplay
