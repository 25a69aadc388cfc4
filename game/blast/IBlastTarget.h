#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Weapons {

/// An enemy, as shocks and arcs see it. Stands beside the voxel world of its body.
class IBlastTarget {
public:
    virtual ~IBlastTarget() = default;
    virtual Vec3 Center() const = 0;
    virtual float BodyRadius() const = 0;
    virtual bool IsDead() const = 0;
};

} // namespace Korvane::Weapons
