#pragma once
#include "engine/core/SceneObject.h"
#include "game/campaign/EscapeRoute.h"

namespace Korvane::Gameplay {

/// What hangs at the end of a branch tells how one flies there: a marker on the thing itself would lead into the rock before it.
class Approach : public Component {
public:
    EscapeRoute way;

    /// Where the pilot flies next to reach it; straight to it where no way is known.
    static Vec3 To(const Component& goal, Vec3 from)
    {
        const auto* approach = goal.Object().Get<Approach>();
        return approach ? approach->way.Ahead(from).value_or(approach->way.Start()) : goal.Pose().Position();
    }
};

} // namespace Korvane::Gameplay
