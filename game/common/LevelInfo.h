#pragma once
#include "game/common/Korvane.h"

namespace Korvane {

/// Facts about the level that is being played, for any room that asks. Its name is `Scenes::Active()`.
struct LevelInfo {
    std::string_view name = "cave"; ///< what the pilot calls it
    bool isCampaign = false;
    bool isEscaping = false; ///< its core is gone: the alarm rules the lamps
    int seed = 1;

    static LevelInfo& Current()
    {
        static LevelInfo current;
        return current;
    }
};

} // namespace Korvane
