#pragma once
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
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

    /// The same in a maze of rooms, where whoever has lost the way is led back to where it passes nearest.
    Vec3 Next(Vec3 from)
    {
        constexpr float LookSeconds = 0.15f; // it is long
        if (Time::Now() >= nextLook) {
            next = way.Target(from);
            nextLook = Time::Now() + LookSeconds;
        }
        return next;
    }

private:
    Vec3 next{0};
    float nextLook = 0;
};

} // namespace Korvane::Gameplay
