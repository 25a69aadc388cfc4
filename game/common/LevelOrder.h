#pragma once
#include "game/common/Korvane.h"

namespace Korvane {

/// Which level a builder is to make. It is filled once, before anything is built: equal orders give equal levels on every
/// machine.
struct LevelOrder {
    int seed = 1;               ///< of the scene
    int planet = 1, sector = 1; ///< 1 to 3 each
    int planetSeed = 0;         ///< of an uncharted planet; 0 on the fixed campaign
    int runSeed = 20261214;     ///< the fixed campaign's planets draw their seeds from it
    int variant = 0;            ///< of a fusion vault's hall, 1 to 3; 0: planet and sector decide

    int Tier() const { return sector + 3 * (planet - 1); } ///< 1 to 9: how far the campaign has come
};

} // namespace Korvane
