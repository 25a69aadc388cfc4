#pragma once
#include "engine/physics/MovingBody.h"
#include "engine/physics/Queries.h"
#include "game/common/Korvane.h"

namespace Korvane::Gameplay {

/// What a drone's thoughts count as solid: the level and what only code moves. Wreckage that drifts by hides nothing and
/// bars no way.
inline QueryFilter StandingSolids(int mask, const SceneObject* ignore = nullptr)
{
    QueryFilter filter = mask;
    filter.ignore = ignore;
    filter.accepts = [](const Collider& collider) { return !collider.Body() || collider.Body()->IsKinematic(); };
    return filter;
}

} // namespace Korvane::Gameplay
