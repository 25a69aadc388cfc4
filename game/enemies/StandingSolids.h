#pragma once
#include "engine/physics/MovingBody.h"
#include "engine/physics/Queries.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// What counts as solid to a drone's senses: the level, and things that only code moves. Drifting wreckage hides nothing and
/// blocks no way.
inline QueryFilter StandingSolids(int mask, const SceneObject* ignore = nullptr)
{
    QueryFilter filter = mask;
    filter.ignore = ignore;
    filter.accepts = [](const Collider& collider) { return !collider.Body() || collider.Body()->IsKinematic(); };
    return filter;
}

} // namespace Korvane::Gameplay
