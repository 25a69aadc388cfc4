#pragma once
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "game/voxels/VoxelPalette.h"

#include <vector>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility {

/// One glowing fixture of a facility on backup power: a small group of cells of one material.
struct PowerLamp {
    static constexpr size_t MostCells = 40; ///< what is larger is a glowing panel, not a lamp

    Bounds bounds; ///< in world space
    Vec3 point{0}; ///< its middle
    Ref<Voxels::VoxelWorld> world;
    Int3 cell{0};
    std::vector<Int3> cells;
    Voxels::VoxelType type = Voxels::VoxelType::Air;

    /// All of one world that stands on backup power.
    static std::vector<PowerLamp> FindIn(Voxels::VoxelWorld& world);

    bool IsRed() const; ///< an emergency lamp
    bool Standing() const;
    void PutOut() const; ///< for good, with sparks
};

} // namespace Korvane::Facility
