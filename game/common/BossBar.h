#pragma once
#include "game/common/Korvane.h"

#include <functional>
#include <string>
#include <vector>

namespace Korvane {

/// A boss's name and health on the cockpit display, for as long as this object lives.
class BossBar {
public:
    static inline std::vector<const BossBar*> ActiveBosses;

    const std::string label;
    const std::function<float()> health; ///< 0..1; 0 hides the bar

    BossBar(std::string name, std::function<float()> fraction) : label(std::move(name)), health(std::move(fraction))
    {
        ActiveBosses.push_back(this);
    }
    ~BossBar() { std::erase(ActiveBosses, this); }
    BossBar(const BossBar&) = delete;
};

} // namespace Korvane
