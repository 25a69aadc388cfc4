#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Korvane::Gameplay {

/// The navigation radar on the cockpit camera, with its short callouts.
class NavRadar : public Component {
public:
    struct Callout {
        std::string label;
        Color col;
        float since; ///< game time
    };
    static constexpr float CalloutSeconds = 2.6f;
    static constexpr size_t MostCallouts = 3;

    bool fullScreen = false; ///< the map fills the view

    static void NotifyDestroyed(const std::string& label, Color col);
    static const std::vector<Callout>& Callouts(); ///< newest first; those that still show
    static void ResetStatics();
};

} // namespace Korvane::Gameplay
