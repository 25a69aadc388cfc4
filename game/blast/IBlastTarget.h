#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Weapons {

/// An enemy, as shocks and arcs see it. Stands beside the voxel world of its body.
class IBlastTarget {
public:
    virtual ~IBlastTarget() = default;
    virtual Vec3 Center() const = 0;
    virtual float BodyRadius() const = 0;
    virtual bool IsDead() const = 0;
    virtual Voxels::VoxelWorld* Hull() const = 0; ///< its body
    /// It learns where a threat is, and may call others.
    virtual void Alert(Vec3 threat, bool callHelp) = 0;
};

} // namespace Korvane::Weapons
