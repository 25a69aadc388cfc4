#pragma once
#include "game/common/Korvane.h"

#include <set>
#include <string>

/// The kill-code shards of the sector's levels: which there are, and how many the pilot has.
namespace Korvane::Gameplay::ShardCount {

inline std::set<std::string> Known; ///< their ids: one that is placed again, after a death, is no further one
inline int Collected = 0;
inline int Total() { return static_cast<int>(Known.size()); }
inline void Reset()
{
    Known.clear();
    Collected = 0;
}

} // namespace Korvane::Gameplay::ShardCount
