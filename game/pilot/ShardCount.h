#pragma once
#include "game/common/Korvane.h"

/// The kill-code shards of the level: how many there are, and how many the pilot has.
namespace Korvane::Gameplay::ShardCount {

inline int Total = 0, Collected = 0;
inline void Reset() { Total = Collected = 0; }

} // namespace Korvane::Gameplay::ShardCount
