#pragma once
#include "game/common/Korvane.h"

namespace Korvane {

/// What a match with other pilots changes for everybody. The match sets it; who flies alone finds it as it stands here.
struct MatchInfo {
    bool active = false;
    bool isCoop = false; ///< the pilots play the campaign together
    bool isHost = false;

    bool IsVersus() const { return active && !isCoop; }
    /// Enemies hear and think on this machine: always, but in a match only on its host.
    bool RunsEnemies() const { return !active || isHost; }

    static MatchInfo& Current()
    {
        static MatchInfo current;
        return current;
    }
};

} // namespace Korvane
