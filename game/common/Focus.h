#pragma once
#include "engine/core/Hooks.h"
#include "game/common/Korvane.h"

/// The screen that has the pilot's keys, mouse and pad right now. A screen that takes them says so here, and code that reads
/// input asks here, so that it needn't know the screens.
namespace Korvane::Focus {

enum Taker : unsigned {
    Menu = 1,      ///< the game stands still behind it
    MatchMenu = 2, ///< the match goes on behind it
    Map = 4,       ///< fills the view; the craft flies on, but wheel and pad turn the map
};

inline unsigned takers = 0;
inline bool takesEscape = false;    ///< the Escape key belongs to a menu, also while none is open
inline bool endScreenReady = false; ///< the end of the level may be dismissed in this frame

inline void Take(Taker taker, bool on = true) { takers = on ? takers | taker : takers & ~taker; }
inline bool Has(Taker taker) { return takers & taker; }
inline bool InMenu() { return takers & (Menu | MatchMenu); }
inline void Reset() { takers = 0, takesEscape = endScreenReady = false; }
inline const Hooks::Anew atLoad(Reset);

} // namespace Korvane::Focus
