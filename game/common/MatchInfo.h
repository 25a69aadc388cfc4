#pragma once
#include "game/common/Korvane.h"

namespace Korvane {

/// What a match with other pilots changes for everybody. The match sets it; who flies alone finds it as it stands here.
struct MatchInfo {
    bool active = false;
    bool isCoop = false; ///< the pilots play the campaign together
    bool isHost = false;

    bool IsVersus() const { return active && !isCoop; }
    /// What can't be left to several machines is decided on this one: always, but in a match only on its host.
    bool Decides() const { return !active || isHost; }
    bool RunsEnemies() const { return Decides(); } ///< they hear and think here

    static MatchInfo& Current()
    {
        static MatchInfo current;
        return current;
    }
};

} // namespace Korvane
