#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

#include <array>

namespace Korvane::Gameplay {

/// What is left of the fusion core after its fall. Four digit locks about it open an emergency exit.
class VolatileCore : public Component {
public:
    static constexpr int Digits = 4;

    bool Revealed = false, Stabilized = false;
    std::array<int, Digits> Code{};

    static VolatileCore* Current() { return nullptr; } ///< of the level, or none
    int RevealedDigits() const { return 0; }           ///< of the code, told by shards
    int CorrectCount() const { return 0; }
};

} // namespace Korvane::Gameplay
