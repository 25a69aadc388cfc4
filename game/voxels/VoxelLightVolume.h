#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/voxels/VoxelPalette.h"

namespace Korvane::Voxels {

class VoxelWorld;

/// The light that glowing cells throw into a level, on a coarse grid over all its standing worlds. One volume is
/// active at a time; without one, all of this does nothing.
class VoxelLightVolume : public Component {
public:
    /// Cells changed here: light it anew soon.
    static void InvalidateWorldRegion(Vec3 centre, float radius);
    static void InvalidateWorldBounds(const Bounds& bounds);
    /// Finishes the work that reads this world's cells, since they are about to change.
    static void EnsureCanMutate(const VoxelWorld& world);
    /// Whether cells of this material light their surroundings.
    static bool IsGiEmitter(VoxelType type);
};

} // namespace Korvane::Voxels
